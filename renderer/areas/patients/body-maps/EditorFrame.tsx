/*
 * Lays out a body map editor and owns none of its data: figures, tools, details and notes come in
 * through props, and edits go back through callbacks. Its one piece of logic stands between the
 * save button and the save action, which also supplies the busy state and the error shown above
 * the buttons.
 */
import { Button, Textarea, Title } from '@mantine/core';
import { type ReactNode, useRef } from 'react';
import { ActionError } from '#ui/data/ActionError';
import type { Action } from '#ui/data/useAction';
import { holdsRefusedEntry } from '#ui/inputs/typedEntry';
import type { BodyMapKind } from '../services/bodyMap';
import { BODY_MAP_KINDS } from '../services/bodyRegions';
import './body-maps.css';

interface EditorFrameProps {
  kind: BodyMapKind;
  isUpdate: boolean;
  hint: string;
  /** Above the figures. */
  tools?: ReactNode;
  figures: ReactNode;
  /** Beside the figures. */
  children: ReactNode;
  notes: string;
  notesPlaceholder: string;
  onNotes: (notes: string) => void;
  /**
   * Runs without arguments, so the editor that passes it must read its own draft when the action
   * starts.
   */
  save: Action<[]>;
  onCancel: () => void;
}

/** What both editors share: the title, the figures with their details beside them, the notes and the buttons. */
export function EditorFrame(props: EditorFrameProps) {
  const { kind, isUpdate, save } = props;
  // Points at the whole section, so the check before saving covers the inputs passed in as tools
  // and children too.
  const editor = useRef<HTMLElement>(null);
  // Does nothing while an input inside the editor holds an entry it has refused; otherwise the map
  // could be saved without what the user still sees typed there.
  const submit = () => {
    if (editor.current && !holdsRefusedEntry(editor.current)) void save.run();
  };
  const title = `${isUpdate ? 'Update' : 'New'} ${BODY_MAP_KINDS[kind].toLowerCase()}`;
  return (
    <section ref={editor} className="bm-editor" aria-label={title}>
      <header>
        <Title order={3}>{title}</Title>
        <p>{props.hint}</p>
      </header>
      {props.tools}
      <div className="bm-board">
        <div className="bm-figures">{props.figures}</div>
        <div className="bm-side">
          {props.children}
          <Textarea
            label="Map notes"
            placeholder={props.notesPlaceholder}
            rows={3}
            maxLength={4000}
            value={props.notes}
            onChange={event => props.onNotes(event.target.value)}
          />
        </div>
      </div>
      <footer>
        <ActionError of={save} mb="sm" />
        <Button variant="default" onClick={props.onCancel} disabled={save.busy}>
          Cancel
        </Button>
        <Button onClick={submit} disabled={save.busy}>
          {save.busy ? 'Saving…' : isUpdate ? 'Save new version' : 'Save map'}
        </Button>
      </footer>
    </section>
  );
}
