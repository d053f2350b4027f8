/*
 * Holds the state of an upload form and runs the upload from it. Choosing a file and setting the
 * selection feed `problem`, which blocks the upload until the selection is complete. `upload` then
 * asks again whether uploads are allowed, sends the file through uploadDocument and either resets
 * the form or leaves it filled for another try.
 */
import { useRef, useState } from 'react';
import { apiErrorMessage } from '#core/kit/errors';
import { useLoaded } from '#ui/data/useLoaded';
import { documentOcrService, type UploadAvailability } from '../../services/documentOcrService';
import { type PurposeSelection, purposeProblem } from './purposeRules';
import { refusalOf, type UploadResult, uploadDocument } from './uploadDocument';

/** The chosen file, what it is said to be, and its way to the server. */
export function useDocumentUpload(onUploaded: () => void) {
  const first = useLoaded({ load: documentOcrService.getUploadAvailability });
  const [asked, setAsked] = useState<UploadAvailability>();
  const [file, setFile] = useState<File>();
  const [selection, setSelection] = useState<PurposeSelection>({});
  const [result, setResult] = useState<UploadResult>();
  const [error, setError] = useState('');
  const [busy, setBusy] = useState(false);
  // State changes show only after a render, so two quick clicks could both see `busy` as false.
  // The ref changes at once and lets just the first through.
  const underWay = useRef(false);

  // The answer fetched during an upload attempt is newer than the one loaded at first, so it wins.
  const availability = asked ?? first.data;
  // Until the first answer arrives there is no refusal to show.
  const refusal = availability && refusalOf(availability);
  const problem = purposeProblem(selection);

  const upload = async () => {
    if (!file || problem || underWay.current) return;
    underWay.current = true;
    setBusy(true);
    setError('');
    setResult(undefined);
    try {
      // It may have been switched off, or on again, since it was last asked for.
      const now = await documentOcrService.getUploadAvailability();
      setAsked(now);
      const refused = refusalOf(now);
      // Returning here still runs `finally`, and the file and selection stay for a later try.
      if (refused) return setError(refused);
      setResult(await uploadDocument(file, selection));
      // Reached after a warning too: the server then already has the file, and keeping it here
      // would invite a second upload. A rejected upload skips these lines and keeps the form.
      setFile(undefined);
      setSelection({});
      onUploaded();
    } catch (failure) {
      setError(apiErrorMessage(failure, 'Upload failed. Please try again.'));
    } finally {
      underWay.current = false;
      setBusy(false);
    }
  };

  const choose = (chosen: File | null | undefined) => {
    // Choosing nothing keeps the file that was there, along with its messages.
    if (!chosen) return;
    setFile(chosen);
    setResult(undefined);
    setError('');
  };
  return {
    file,
    selection,
    setSelection,
    result,
    error,
    busy,
    problem,
    refusal,
    upload,
    choose,
    // The selection stays, so another file can be chosen without answering again.
    removeFile: () => setFile(undefined),
  };
}

/**
 * Derived from the hook, so it follows whatever the hook returns.
 */
export type DocumentUpload = ReturnType<typeof useDocumentUpload>;
