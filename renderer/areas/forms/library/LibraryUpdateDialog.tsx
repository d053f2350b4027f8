/*
 * Lets the owner of a copied form see what a newer template version changes and either take it or
 * dismiss it. The update is loaded by form id and turned into plain lines for the list. Both
 * answers go through one action, which sends the draft revision along and hands the returned form
 * to the caller. The dialog doesn't close itself after an answer; that is left to onDone.
 */
import { Button } from '@mantine/core';
import { ActionError } from '#ui/data/ActionError';
import { Loaded } from '#ui/data/Loaded';
import { useAction } from '#ui/data/useAction';
import { useLoaded } from '#ui/data/useLoaded';
import { Dialog } from '#ui/dialogs/Dialog';
import { CHANGE_WORDS, wordFor } from '../services/builderWords';
import { customFormsService } from '../services/customFormsService';
import type { BuiltForm } from '../services/formBuilding';
import type { LibraryUpdate } from '../services/formLibrary';

interface LibraryUpdateDialogProps {
  formId: string;
  /**
   * Goes with the answer to the service, so it must be the revision of the draft the user is
   * looking at.
   */
  draftRevision: number;
  onClose: () => void;
  /** Gets the draft as it is now, and what was chosen. */
  onDone: (form: BuiltForm, action: 'apply' | 'dismiss') => void;
}

/**
 * Flattens the five lists into one, in a fixed order: questions first, then standard blocks. A
 * changed question names its changes in brackets, each put into words through CHANGE_WORDS and
 * joined by commas.
 */
const linesOf = ({ added, removed, changed, addedBlocks, removedBlocks }: LibraryUpdate): string[] => [
  ...added.map(({ label }) => `Added: ${label}`),
  ...removed.map(({ label }) => `Removed: ${label}`),
  ...changed.map(
    ({ label, changes }) =>
      `Changed: ${label} (${changes.map(name => wordFor(CHANGE_WORDS, name)).join(', ')})`,
  ),
  ...addedBlocks.map(name => `Standard block added: ${name}`),
  ...removedBlocks.map(name => `Standard block removed: ${name}`),
];

/** What a newer version of a template would bring to a form that was copied from it. */
export function LibraryUpdateDialog({ formId, draftRevision, onClose, onDone }: LibraryUpdateDialogProps) {
  const update = useLoaded({ choice: [formId], load: () => customFormsService.libraryUpdate(formId) });
  // The chosen action is returned beside the form because onDone gets only the result, and the
  // caller must know which of the two answers it was.
  const choose = useAction(
    async (action: 'apply' | 'dismiss') => ({
      form: await customFormsService.applyLibraryUpdate(formId, action, { draftRevision }),
      action,
    }),
    { done: false, onDone: ({ form, action }) => onDone(form, action) },
  );
  const { data } = update;
  // Neither answer can be given before the update has been loaded, nor while an earlier answer is
  // still on its way.
  const isReady = data !== undefined && !choose.busy;
  return (
    <Dialog
      title={
        data ? `Update available: ${data.name} v${data.fromVersion} → v${data.toVersion}` : 'Update available'
      }
      onClose={onClose}
      busy={choose.busy}
      foot={
        <>
          <Button variant="default" onClick={onClose}>
            Close
          </Button>
          <Button variant="default" disabled={!isReady} onClick={() => void choose.run('dismiss')}>
            Not now (keep my version)
          </Button>
          <Button disabled={!isReady} onClick={() => void choose.run('apply')}>
            Take the update into my draft
          </Button>
        </>
      }
    >
      <Loaded from={update} failed="The update could not be looked at.">
        {found => {
          // An update can have no lines at all, for example when none of the five lists has an
          // entry; the dialog then says so but still offers both answers.
          const lines = linesOf(found);
          return (
            <>
              <p>What changed in the library template since your copy was made:</p>
              {lines.length === 0 && <p>No changes to the questions.</p>}
              <ul className="ui-bullets">
                {lines.map(line => (
                  <li key={line}>{line}</li>
                ))}
              </ul>
              <p>
                Taking the update replaces your draft's questions with the template's; where the form appears
                stays as you set it. Nothing reaches clinicians until you publish.
              </p>
            </>
          );
        }}
      </Loaded>
      <ActionError of={choose} />
    </Dialog>
  );
}
