import { useContext, useState } from 'react';
import { ApiError, isOfflineError, statusOf } from '#core/http/ApiError';
import { asText, type Fields, firstOf, isEmptyValue, isRecord, writtenRecord } from '#core/kit/answers';
import { texts } from '#core/kit/records';
import { useAction } from '#ui/data/useAction';
import { useLoaded } from '#ui/data/useLoaded';
import { LeavesNothing } from '#ui/dialogs/keptTyping';
import { entryTime } from '../services/answerText';
import {
  type CustomFormEntry,
  customFormsErrorText,
  customFormsService,
  type OpenedFormEntry,
  type SavedFormEntry,
} from '../services/customFormsService';
import type { ClinicalFormContext, ClinicalFormDefinition } from '../services/formDefinition';
import { rowsAmong } from '../services/formRules';
import { openPdf } from '../services/pdfWindow';
import { printForm } from './printForm';

export interface CustomFormEntryRecorderProps {
  formCode: string;
  formName: string;
  /** Opens this entry; without it a new one is filled. */
  entryId?: string;
  readOnly?: boolean;
  patientId: string;
  ctx?: Omit<CustomFormEntry, 'patientId' | 'version' | 'data'>;
  onClose: () => void;
  /** After a save, a signature or a withdrawal, with what the server or the queue has. */
  onSaved?: (entry: unknown) => void;
}

const SAID = {
  corrected: 'Correction saved. The earlier entry is kept in the history.',
  correctedHere:
    'Correction saved on this device. It is sent when the connection is back; the earlier entry stays in the history.',
  signed: 'Signed.',
  signedAfter:
    'Signed on this device. The signature is sent right after the entry, with the time you signed.',
  signedHere:
    'Signed on this device. The signature is sent when the connection is back, with the time you signed.',
  withdrawn: 'Marked as entered in error. It no longer counts, but stays in the record.',
  withdrawnHere:
    'Marked as entered in error on this device. It is sent when the connection is back, with the time you marked it.',
  alreadyRecorded: 'This form is already filled for this visit. It is opened below — amend it instead.',
  overtaken: 'A colleague has corrected this entry in the meantime. Theirs is opened below.',
  kept: ' What you entered appears in the form once you amend it.',
  blocked: 'The PDF could not be opened. Allow pop-ups for Velto and try again.',
};

const savedHere = (version: number) =>
  `Saved on this device. It will be sent when the connection is back, on version ${version} of the form, even if the form changes before then.`;

/** What came of a new entry, and of the request that the form sends on. */
function savedText({ request }: Pick<SavedFormEntry, 'request'>): string {
  if (request?.status === 'sent') {
    const number = request.referralNumber ? ` ${request.referralNumber}` : '';
    return `Saved and sent to ${request.department} as referral${number}.`;
  }
  if (request?.status === 'failed') return `Saved, but the request was not sent: ${request.message}`;
  return 'Saved.';
}

interface OpenedForm {
  /** None while a new one is filled. */
  entry?: OpenedFormEntry;
  definition: ClinicalFormDefinition;
  version: number;
  context: ClinicalFormContext;
}

/** Without the server the facts are those of whoever looks, and of now: the entry knows who recorded it, and when. */
function coreOf(
  { context: own, submittedAt, submittedByName }: OpenedFormEntry,
  { core }: ClinicalFormContext,
) {
  if (own) return core;
  return {
    ...core,
    ...(submittedAt && { std_encounter_datetime: submittedAt }),
    ...(submittedByName &&
      submittedByName !== core?.std_recorded_by && {
        std_recorded_by: submittedByName,
        std_recorded_by_role: '',
      }),
  };
}

/** Everything that is needed to show one entry, or to fill a new one. */
async function openForm(
  { formCode, patientId, ctx = {} }: CustomFormEntryRecorderProps,
  entryId: string | undefined,
  signal: AbortSignal,
): Promise<OpenedForm> {
  const entry = entryId ? await customFormsService.entry(entryId, signal) : undefined;
  const { version, encounterId = ctx.encounterId, encounterType = ctx.encounterType } = entry ?? {};
  const request = { patientId, encounterId, encounterType, version };
  const [form, context] = await Promise.all([
    entry?.definition
      ? { definition: entry.definition, version: entry.definition.version }
      : customFormsService.fillDefinition(formCode, version, signal),
    entry?.context ?? customFormsService.formContext(formCode, request, signal),
  ]);
  // The patient's record fills a new entry in, never one that somebody has recorded.
  const facts = entry ? { ...context, prefill: undefined, core: coreOf(entry, context) } : context;
  return { entry, definition: form.definition, version: form.version, context: facts };
}

const isQueued = (answer: unknown): boolean => isRecord(answer) && answer._offlineQueued === true;

/** The same failure, in words for the person at the form. */
function fail(error: unknown): never {
  const { message: _, ...details } = error instanceof ApiError ? error : ({} as Fields);
  throw new ApiError(customFormsErrorText(error), details);
}

/** The existing entry that a refusal names: the form may be filled only once here. */
function entryAlreadyThere(error: unknown): string {
  const body = isRecord(error) && isRecord(error.data) ? error.data : {};
  return body.code === 'ALREADY_RECORDED' ? asText(body.entryId) : '';
}

/** The entry that has taken the place of this one since it was opened, where a colleague corrected it too. */
async function successorOf({ id, patientId }: OpenedFormEntry): Promise<string | undefined> {
  const all = await customFormsService.patientEntries(patientId, { includeHistory: true });
  const after = new Map(all.map(entry => [entry.replaces, entry]));
  let last = after.get(id);
  for (let next = last; next; next = after.get(next.id)) last = next;
  return last?.current === false || last?.status === 'entered_in_error' ? undefined : last?.id;
}

/** One own form of a patient: filling, correcting, signing, withdrawing and printing it. */
export function useEntryRecorder(props: CustomFormEntryRecorderProps) {
  const { formCode, formName, patientId, ctx = {}, readOnly = false, onSaved } = props;
  const leavesNoCopy = useContext(LeavesNothing);
  const [entryId, setEntryId] = useState(props.entryId);
  const [isAmending, setIsAmending] = useState(false);
  const [reason, setReason] = useState('');
  const [said, setSaid] = useState('');
  /** Said in place of that once the server has what waited here. */
  const [saidWhenSent, setSaidWhenSent] = useState<typeof savedText>();
  /** It is not all done: somebody has to see to the rest. */
  const [isProblem, setIsProblem] = useState(false);
  /** Entered for a form that turned out to be filled already. */
  const [typed, setTyped] = useState<Fields>();

  const mode = entryId === undefined ? 'fill' : isAmending ? 'amend' : 'view';
  const opened = useLoaded({
    choice: [formCode, patientId, entryId ?? 'new'],
    load: signal => openForm(props, entryId, signal),
    changes: mode === 'view' ? ['custom-form-entries'] : [],
  });
  const { data } = opened;
  const entry = data?.entry;
  const isSent = saidWhenSent !== undefined && entry !== undefined && !entry._isLocal;

  const show = (id: string, words: string, hasProblem = false, whenSent?: typeof savedText) => {
    setSaid(words);
    setSaidWhenSent(() => whenSent);
    setIsProblem(hasProblem);
    setIsAmending(false);
    setReason('');
    if (id && id !== entryId) setEntryId(id);
    else void opened.reload();
  };

  const record = (answers: Fields, version?: number) => {
    const { touchpoint, placementId, encounterId, encounterType, admissionId, departmentId } = ctx;
    const place = { touchpoint, placementId, encounterId, encounterType, admissionId, departmentId };
    const filled = { patientId, version, ...place, enrolmentId: ctx.enrolmentId, data: answers };
    return customFormsService.record(formCode, filled, formName, leavesNoCopy);
  };

  /** Saves what the form hands on; the form itself shows a refusal and keeps everything that was typed. */
  const save = async (answers: Fields): Promise<void> => {
    const corrected =
      mode === 'amend' && entry ? { ...entry, confidential: leavesNoCopy || entry.confidential } : undefined;
    try {
      const answer = corrected
        ? await customFormsService.amend(formCode, corrected.id, answers, reason.trim(), corrected)
        : await record(answers, data?.version);
      const id = asText(firstOf(answer.id, answer._id));
      setTyped(undefined);
      if (isQueued(answer) && corrected) show(id, SAID.correctedHere, false, () => SAID.corrected);
      else if (isQueued(answer)) show(id, savedHere(data?.version ?? 1), false, savedText);
      else if (corrected) show(id, SAID.corrected);
      else show(id, savedText(answer), answer.request?.status === 'failed');
      onSaved?.(answer);
    } catch (error) {
      const newer =
        corrected && [409, 422].includes(statusOf(error) ?? 0)
          ? await successorOf(corrected).catch(() => undefined)
          : undefined;
      if (newer) {
        // Only what was changed here: the rest of the colleague's correction must not be undone.
        const isNew = ([code, answer]: [string, unknown]) =>
          JSON.stringify(answer) !== JSON.stringify(corrected?.data[code]);
        setTyped(Object.fromEntries(Object.entries(answers).filter(isNew)));
        return show(newer, SAID.overtaken + SAID.kept, true);
      }
      const existing = entryAlreadyThere(error);
      if (!existing) fail(error);
      setTyped(answers);
      show(existing, SAID.alreadyRecorded + SAID.kept, true);
    }
  };

  const sign = useAction(
    async () => {
      const answer = await customFormsService.sign(formCode, entry?.id ?? '').catch(fail);
      const hereText = entry?._offlineQueued ? SAID.signedAfter : SAID.signedHere;
      setSaidWhenSent(undefined);
      setSaid(isQueued(answer) ? hereText : SAID.signed);
      setIsProblem(false);
      onSaved?.(entry);
    },
    { done: false, reload: opened },
  );

  /** The dialog that asks for the reason shows a failure. */
  const withdraw = async (why: string) => {
    const answer = await customFormsService.enteredInError(formCode, entry?.id ?? '', why).catch(fail);
    // Others may be at work already on what the form had asked of them.
    const warnings = texts('warnings')(writtenRecord(answer));
    setSaidWhenSent(undefined);
    setSaid([isQueued(answer) ? SAID.withdrawnHere : SAID.withdrawn, ...warnings].join(' '));
    setIsProblem(warnings.length > 0);
    void opened.reload();
    onSaved?.(entry);
  };

  /** What the server does not have, and everything while it is out of reach, is printed by this device. */
  const printHere = async ({ definition, context }: OpenedForm) =>
    printForm({
      definition,
      context,
      answers: entry?.data ?? null,
      recordedAt: entry?.submittedAt,
      rows: rowsAmong(definition, entry?.data),
      signature: entry && signatureOf(entry),
      signed: entry && signedBy(entry),
    });
  const print = useAction(
    async () => {
      if (!data) return;
      if (entry?._isLocal) return printHere(data);
      const target = entry ? { entryId: entry.id } : ({ patientId, blank: true } as const);
      const file = await customFormsService.printBlob(formCode, target).catch((error: unknown) => {
        // A download that no server answers fails in the browser's own words.
        if (isOfflineError(error) || error instanceof TypeError) return undefined;
        return fail(error);
      });
      if (!file) return printHere(data);
      if (!openPdf(file)) throw new Error(SAID.blocked);
    },
    { done: false },
  );

  const isWithdrawn = entry?.status === 'entered_in_error';
  const canAct =
    !readOnly &&
    mode === 'view' &&
    entry !== undefined &&
    entry.canChange !== false &&
    entry.current !== false &&
    !isWithdrawn;
  return {
    opened,
    mode,
    entry,
    said: isSent ? saidWhenSent(entry) : said,
    isProblem: isProblem || (isSent && entry.request?.status === 'failed'),
    reason,
    setReason,
    entered: typed && mode === 'amend' ? given(typed) : undefined,
    open: (id: string) => show(id, ''),
    amend: () => {
      setSaid('');
      setSaidWhenSent(undefined);
      setIsAmending(true);
    },
    stopAmending: () => {
      setIsAmending(false);
      setReason('');
    },
    save,
    sign,
    withdraw,
    print,
    canAct,
    canSign: canAct && !entry.isSigned,
  };
}

const given = (answers: Fields): Fields =>
  Object.fromEntries(Object.entries(answers).filter(([, answer]) => !isEmptyValue(answer)));

const by = (name: string | undefined, at: string | undefined) =>
  [name ?? 'unknown', entryTime(at)].filter(Boolean).join(', ');

/** Nothing as long as nobody has signed it. */
export const signedBy = (entry: OpenedFormEntry): string | undefined =>
  entry.isSigned ? by(entry.signedByName ?? entry.submittedByName, entry.signedAt) : undefined;

/** Who recorded an entry and who signed it, for its paper. */
function signatureOf(entry: OpenedFormEntry): string {
  const recorded = `Recorded by ${by(entry.submittedByName, entry.submittedAt)}.`;
  const signed = entry.isSigned ? `Signed by ${signedBy(entry)}.` : 'Not signed.';
  return [recorded, signed, entry._isLocal && 'Not sent to the server yet.'].filter(Boolean).join(' ');
}

export type EntryRecorder = ReturnType<typeof useEntryRecorder>;
