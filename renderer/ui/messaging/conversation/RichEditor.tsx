/*
 * Wraps a Tiptap editor in Mantine's toolbar and reports each edit as a draft with both plain text
 * and HTML. Content enters through `markup` and leaves through `onChange`, while Ctrl+Enter or
 * Cmd+Enter calls `onSend`.
 */
import '@mantine/tiptap/styles.css';
import { RichTextEditor } from '@mantine/tiptap';
import { useEditor } from '@tiptap/react';
import StarterKit from '@tiptap/starter-kit';
import { useEffect, useRef } from 'react';
import type { Draft } from './messageDelivery';

interface RichEditorProps {
  /** What it begins with; later changes are its own. */
  markup: string;
  onChange: (draft: Draft) => void;
  onSend: () => void;
}

/** Writes a message with bold text, lists and quotes; loaded when somebody first wants that. */
export default function RichEditor({ markup, onChange, onSend }: RichEditorProps) {
  const latest = useRef({ onChange, onSend });
  // Runs after every render, as it has no dependency list, so the editor's handlers reach the
  // current callbacks through the ref.
  useEffect(() => {
    latest.current = { onChange, onSend };
  });
  const editor = useEditor({
    extensions: [StarterKit.configure({ heading: false, link: { openOnClick: false } })],
    content: markup,
    autofocus: 'end',
    editorProps: {
      attributes: { 'aria-label': 'Message', role: 'textbox', 'aria-multiline': 'true' },
      handleKeyDown: (_, event) => {
        // False leaves a plain Enter to the editor, which breaks the line; true below marks the
        // key as handled, so sending inserts nothing.
        if (event.key !== 'Enter' || !(event.ctrlKey || event.metaKey)) return false;
        latest.current.onSend();
        return true;
      },
    },
    // Paragraphs "a" and "b" become "a\nb"; Tiptap's default separator would put an empty line
    // between them.
    onUpdate: ({ editor: now }) =>
      latest.current.onChange({ text: now.getText({ blockSeparator: '\n' }), markup: now.getHTML() }),
  });
  return (
    <RichTextEditor editor={editor} className="msg-editor" labels={{ boldControlLabel: 'Bold' }}>
      <RichTextEditor.Toolbar>
        <RichTextEditor.ControlsGroup>
          <RichTextEditor.Bold />
          <RichTextEditor.Italic />
          <RichTextEditor.Underline />
          <RichTextEditor.Strikethrough />
        </RichTextEditor.ControlsGroup>
        <RichTextEditor.ControlsGroup>
          <RichTextEditor.BulletList />
          <RichTextEditor.OrderedList />
          <RichTextEditor.Blockquote />
        </RichTextEditor.ControlsGroup>
      </RichTextEditor.Toolbar>
      <RichTextEditor.Content />
    </RichTextEditor>
  );
}
