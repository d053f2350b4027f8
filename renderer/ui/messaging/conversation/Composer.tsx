/*
 * Draws the form in which a message is written and passes what the user does on to `composing`,
 * which holds the draft, the answered or edited message, the attachment and the problem to show.
 * The component keeps no state of its own. Text is written in a plain field or, when `rich` is
 * set, in an editor that is loaded on demand. The button, the Enter key and the rich editor all
 * lead to the same composing.send.
 */
import { ActionIcon, Button, CloseButton, FileButton, Text, Textarea } from '@mantine/core';
import { IconFile, IconPaperclip, IconSend, IconTypography } from '@tabler/icons-react';
import { Awaited, screen } from '#ui/shell/screen';
import { markupOf, plainTextOf } from '../messageText';
import { ACCEPTED_TYPES } from './attachmentRules';
import { sizeText } from './conversationRules';
import type { Composing } from './useComposer';

/**
 * Imported dynamically, so the editor's code is fetched when formatting is first used; until then
 * Awaited shows its fallback.
 */
const RichEditor = screen(async () => (await import('./RichEditor')).default);

/** Where a message is written: with a file, formatting, as an answer or as a correction. */
export function Composer({ composing }: { composing: Composing }) {
  const { draft, rich, replyTo, editing, attachment, problem } = composing;
  // A correction takes precedence over an answer, should both be set. The same strip above the
  // field serves both, and its close button leaves either.
  const about = editing ?? replyTo;
  // The formatting button rewrites the draft: switching on derives markup from the plain text,
  // switching off keeps the text and drops the markup, so its formatting is lost. The rich editor
  // is keyed by the edited message, or 'new', so that it starts afresh with the right markup when
  // editing begins, ends or moves to another message. Attaching a file is not offered during an
  // edit.
  return (
    <form
      className="msg-composer"
      onSubmit={event => {
        // Without this the browser would submit the form itself and load a page, losing the
        // application's state.
        event.preventDefault();
        composing.send();
      }}
    >
      {problem && (
        <div className="msg-problem" role="alert">
          <span>{problem}</span>
          <CloseButton size="sm" aria-label="Dismiss" onClick={composing.clearProblems} />
        </div>
      )}
      {about && (
        <div className="msg-about">
          <div>
            <strong>{editing ? 'Edit message' : `Reply to ${about.senderDisplayName || 'message'}`}</strong>
            <span>{plainTextOf(about.content) || about.attachmentFileName}</span>
          </div>
          <CloseButton
            size="sm"
            aria-label={editing ? 'Cancel editing' : 'Cancel reply'}
            onClick={composing.leave}
          />
        </div>
      )}
      {attachment && (
        <div className="msg-about">
          {attachment.previewUrl ? (
            <img src={attachment.previewUrl} alt="" className="msg-thumb" />
          ) : (
            <IconFile size={20} aria-hidden="true" />
          )}
          <div>
            <strong>{attachment.name}</strong>
            <span>{sizeText(attachment.size)}</span>
          </div>
          <CloseButton size="sm" aria-label="Remove attachment" onClick={composing.detach} />
        </div>
      )}
      <div className="msg-write">
        {!editing && (
          <FileButton accept={ACCEPTED_TYPES} onChange={file => file && composing.attach(file)}>
            {props => (
              <ActionIcon {...props} size={36} aria-label="Attach a file" title="Attach a file">
                <IconPaperclip size={19} />
              </ActionIcon>
            )}
          </FileButton>
        )}
        <ActionIcon
          size={36}
          variant={rich ? 'light' : 'subtle'}
          color={rich ? 'blue' : 'gray'}
          aria-label="Formatting"
          title="Formatting"
          aria-pressed={rich}
          onClick={() =>
            composing.write({ text: draft.text, markup: rich ? undefined : markupOf(draft.text) })
          }
        >
          <IconTypography size={19} />
        </ActionIcon>
        {rich ? (
          <Awaited fallback={<Text size="sm">Loading…</Text>}>
            <RichEditor
              key={editing?.id ?? 'new'}
              markup={draft.markup ?? ''}
              onChange={composing.write}
              onSend={composing.send}
            />
          </Awaited>
        ) : (
          <Textarea
            ref={composing.field}
            className="msg-field"
            aria-label="Message"
            placeholder="Write a message"
            autosize
            minRows={1}
            maxRows={6}
            value={draft.text}
            readOnly={composing.busy && editing !== undefined}
            onChange={event => composing.write({ text: event.currentTarget.value })}
            onKeyDown={event => {
              // Escape leaves an answer or an edit; with neither open it does nothing here, and
              // the draft stays.
              if (event.key === 'Escape' && about) composing.leave();
              // An Enter that ends a composed character is no wish to send.
              if (event.key !== 'Enter' || event.shiftKey || event.nativeEvent.isComposing) return;
              // Enter would otherwise also put a line break into the field. Shift+Enter has
              // returned above, so it still makes a new line.
              event.preventDefault();
              composing.send();
            }}
          />
        )}
        <Button
          type="submit"
          loading={composing.busy}
          disabled={!composing.canSend}
          leftSection={<IconSend size={16} />}
        >
          {editing ? 'Save' : 'Send'}
        </Button>
      </div>
    </form>
  );
}
