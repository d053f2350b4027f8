/*
 * Holds the state of one open medical document and offers printing, saving as PDF and saving on
 * the server. Typed fields pass through one change function that also recalculates the totals.
 * Printing and PDF both switch to the preview first and work on its element, so the caller must
 * attach the paper ref to the preview. Saving builds its payload from the state and does not need
 * the preview.
 */
import { useRef, useState } from 'react';
import { flushSync } from 'react-dom';
import { getUserDisplayName } from '#core/display/names';
import { today } from '#core/kit/dates';
import { getCurrentUser } from '#core/session/sessionStore';
import { useAction } from '../../data/useAction';
import { savePdf } from '../../files/pdf';
import { printElement } from '../../files/print';
import { patientNumber } from '../../people/patientFacts';
import {
  billTotal,
  comaScore,
  type DocumentSubject,
  type FormValues,
  fileNameOf,
  type MedicalDocument,
  patientIdOf,
  payloadOf,
  startValues,
} from './medicalDocument';

const MARGIN = 10;

/** What was typed into a medical document, and the ways to put it on paper and on the server. */
export function useMedicalDocument(document: MedicalDocument, about: DocumentSubject, onSaved: () => void) {
  // Read once, when the form opens; the starting values below are also set only then, so a later
  // change of the subject does not overwrite what was typed.
  const [clinician] = useState(() => getUserDisplayName(getCurrentUser()));
  const [values, setValues] = useState<FormValues>(() =>
    startValues(document, { ...about, today: today(), clinician }),
  );
  const [signature, setSignature] = useState('');
  const [notes, setNotes] = useState('');
  const [mode, setMode] = useState<'edit' | 'preview'>('edit');
  const [touched, setTouched] = useState(false);
  const paper = useRef<HTMLDivElement>(null);

  /** The printed face, laid out and with its pictures. */
  async function preparePaper(): Promise<HTMLElement> {
    // Draws the preview at once. With an ordinary state update the ref could still be empty on the
    // next line.
    flushSync(() => setMode('preview'));
    const element = paper.current;
    if (!element) throw new Error('The preview could not be drawn. Please try again.');
    // Waits until the pictures are decoded, so they are not missing on paper. A picture that fails
    // is ignored and does not stop the output.
    await Promise.all([...element.querySelectorAll('img')].map(picture => picture.decode().catch(() => {})));
    return element;
  }

  // A sheet that got away from the others still says whose it is.
  const foot = [about.patientName, patientNumber(about.patient)].filter(Boolean).join(' · ');
  const sheets = { title: document.title, margin: MARGIN, foot };

  const printDocumentPreview = async () => printElement(await preparePaper(), { ...sheets, inPage: true });

  const saveDocumentPreviewPdf = async () => {
    const name = fileNameOf(document, about.patientName, today());
    await savePdf(name, await preparePaper(), sheets);
  };

  async function saveMedicalReport(): Promise<void> {
    const patientId = patientIdOf(about, document);
    const report = payloadOf(document, { ...about, values, signature, notes });
    // Also stops a document that is only printed, since it has no payload.
    if (!patientId || !report) throw new Error('There is no patient to save this report for.');
    await document.save?.create(patientId, report);
  }

  // Wraps a setter so that using it marks the document as touched. The starting values do not pass
  // through here and do not count as unsaved work.
  const change = <Value>(set: (value: Value) => void) => {
    return (value: Value) => {
      setTouched(true);
      set(value);
    };
  };
  return {
    values,
    change: change((fields: FormValues) =>
      setValues(now => {
        const next = { ...now, ...fields };
        // Totals follow their parts on every change, overwriting whatever was passed for them. The
        // key exists only in documents that have such a field, because the starting values give
        // each field a key.
        if ('gcsTotal' in next) next.gcsTotal = comaScore(next);
        if ('grandTotal' in next) next.grandTotal = billTotal(next.items);
        return next;
      }),
    ),
    signature,
    setSignature: change(setSignature),
    notes,
    setNotes: change(setNotes),
    mode,
    setMode,
    paper,
    clinician,
    unsaved: touched,
    canSave: Boolean(document.save && patientIdOf(about, document)),
    /** One at a time: both draw the same paper. */
    output: useAction(
      (how: 'print' | 'pdf'): Promise<unknown> =>
        how === 'print' ? printDocumentPreview() : saveDocumentPreviewPdf(),
      {
        failed: 'The document could not be printed or saved.',
      },
    ),
    save: useAction(saveMedicalReport, {
      done: `${document.title} saved`,
      failed: 'The report could not be saved. Please try again.',
      onDone: onSaved,
    }),
  };
}
