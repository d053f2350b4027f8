/*
 * Shows one document full screen and picks the body by what is there: the assign result once the
 * document is done, the desk when both server copy and draft are loaded, otherwise the loading
 * text or the problem. The loaded document and the saving of edits come from two hooks, and both
 * are handed to the desk. Each assign result comes back from the desk to `assigned`, where a
 * complete one ends the work on the draft and a partial one leaves the desk open.
 */
import { Alert, Button, Modal, Text, Tooltip } from '@mantine/core';
import { IconFileDescription } from '@tabler/icons-react';
import { type ReactNode, useEffect, useState } from 'react';
import { emitDataChanged } from '#core/events/dataChanged';
import { keptInside } from '#ui/dialogs/ModalFrame';
import { useLayer } from '#ui/dialogs/useLayer';
import type { AssignResult } from '../../services/documentReviewRecord';
import { forgetDraft, noteAssignResult } from '../drafts/deviceDrafts';
import { AssignResultView } from './assign/AssignResultView';
import { ReviewDesk } from './ReviewDesk';
import { useReviewDocument } from './useReviewDocument';
import { type ReviewSaving, saveStateText, useReviewSaving } from './useReviewSaving';
import './review.css';

/**
 * Named in the change event after a complete assign; a kind of data missing here is not announced
 * by this dialog.
 */
const WRITTEN = ['previousUploads', 'patients', 'vitals', 'allergies', 'conditions'];
/**
 * Used twice in the frame: as the small line above the title, and as the title itself while no
 * file name is known.
 */
const NAMELESS = 'Review document';

interface DocumentReviewDialogProps {
  documentId: string;
  onClose: () => void;
  /** After everything was written into the patient's record. */
  onAssigned?: (result: AssignResult) => void;
  readOnly?: boolean;
}

/** A recognised paper beside the values read from it, to be corrected and written into the patient's record. */
export function DocumentReviewDialog(props: DocumentReviewDialogProps) {
  const { documentId, onClose, onAssigned, readOnly = false } = props;
  const review = useReviewDocument(documentId, readOnly);
  // Must come after useReviewDocument, whose `locked` it needs, and runs even before the document
  // has loaded because hooks may not be called conditionally.
  const saving = useReviewSaving(documentId, review.locked);
  const [finished, setFinished] = useState<{ fileName?: string; result: AssignResult }>();
  const { server, draft } = review;
  // A result from this session goes before the one the server holds. A document that was
  // completely assigned earlier opens straight at its result; with status 'assigned' but
  // `complete` false this stays undefined and the desk is shown.
  const done =
    finished ??
    (server?.extractionStatus === 'assigned' && server.assignResult?.complete
      ? { fileName: server.fileName, result: server.assignResult }
      : undefined);

  const assigned = (result: AssignResult) => {
    // Noted before the check for completeness, so that a partial result is noted as well.
    noteAssignResult(documentId, result);
    // A partial result ends here: the draft is kept, no change event goes out and `onAssigned` is
    // not called.
    if (!result.complete) return;
    setFinished({ fileName: server?.fileName, result });
    void forgetDraft(documentId);
    emitDataChanged(WRITTEN, 'update');
    onAssigned?.(result);
  };

  return (
    <ReviewFrame
      fileName={done?.fileName ?? server?.fileName}
      state={server && !review.locked && !done && <SaveMark saving={saving} documentId={documentId} />}
      onClose={onClose}
    >
      {done ? (
        <div className="rv-done">
          <AssignResultView result={done.result} onDone={onClose} />
        </div>
      ) : server && draft ? (
        <ReviewDesk
          documentId={documentId}
          server={server}
          draft={draft}
          locked={review.locked}
          saving={saving}
          onAssigned={assigned}
          onFetchAgain={review.fetchAgain}
        />
      ) : (
        <Opening problem={review.problem} />
      )}
    </ReviewFrame>
  );
}

/**
 * An empty `problem` means that opening is still under way.
 */
const Opening = ({ problem }: { problem: string }) => (
  <div className="rv-done">
    {problem ? (
      <Alert color="red" role="alert">
        {problem}
      </Alert>
    ) : (
      <Text role="status">Opening…</Text>
    )}
  </div>
);

/**
 * Only the error state carries a message for the tooltip; in the other states the tooltip is
 * switched off.
 */
function SaveMark({ saving, documentId }: { saving: ReviewSaving; documentId: string }) {
  const { state } = saving;
  const message = state.is === 'error' ? state.message : undefined;
  return (
    <Tooltip label={message} disabled={!message}>
      <span className="rv-save" data-is={state.is} role="status">
        {saveStateText(state, documentId)}
      </span>
    </Tooltip>
  );
}

interface ReviewFrameProps {
  fileName?: string;
  state: ReactNode;
  onClose: () => void;
  children: ReactNode;
}

function ReviewFrame({ fileName = NAMELESS, state, onClose, children }: ReviewFrameProps) {
  const layer = useLayer(onClose);
  useEffect(() => {
    // Behind a dialog that covers everything the page must not move.
    const { overflow } = document.body.style;
    document.body.style.overflow = 'hidden';
    // Puts back the value found on opening instead of clearing it, so a 'hidden' set earlier by an
    // outer dialog is still there after this one closes.
    return () => {
      document.body.style.overflow = overflow;
    };
  }, []);
  return (
    <Modal.Root opened onClose={onClose} closeOnEscape={false} fullScreen {...layer} {...keptInside}>
      <Modal.Content aria-label={fileName} classNames={{ content: 'rv' }}>
        <header className="rv-head">
          <IconFileDescription size={20} aria-hidden />
          <div className="rv-title">
            <Text fz={11} c="dimmed" lh={1.3}>
              {NAMELESS}
            </Text>
            <Text component="h2" fz="lg" fw={600} lh={1.3} truncate title={fileName}>
              {fileName}
            </Text>
          </div>
          {state}
          <Button variant="default" onClick={onClose}>
            Close
          </Button>
        </header>
        {children}
      </Modal.Content>
    </Modal.Root>
  );
}
