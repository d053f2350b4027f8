/*
 * Carries one outpatient consultation from the first render to the save. It begins with the typing
 * kept from an ended session, or else with the draft of the open visit, and hands each change on
 * to useKeptTyping and useDraftKeeping. A save runs in a fixed order: refusals known locally, then
 * what happened elsewhere meanwhile, then the signature, then saveVisit. The progress ref is
 * shared by all tries, so that a repeated save sends the rest and not the whole.
 */
import { useEffect, useRef, useState } from 'react';
import { usePatientAllergies } from '#areas/patients/services/usePatientAllergies';
import { usePatientRecord } from '#areas/patients/services/usePatientRecord';
import { isVisitEndMeant, VISIT_STAYS_OPEN } from '#areas/patients/shared/openDangers';
import { countMeasures, enteredMeasures, typedMeasure } from '#core/clinical/measureRules';
import { ageDaysOf } from '#core/clinical/vitalLimits';
import { checkPressure, vitalMeasures } from '#core/clinical/vitalMeasures';
import { counted } from '#core/display/counts';
import { serverNow } from '#core/http/serverTime';
import { idOf } from '#core/kit/answers';
import { formatTime } from '#core/kit/dates';
import { getIsNetworkAvailable } from '#core/offline/availability';
import { getCurrentUser } from '#core/session/sessionStore';
import { useAction } from '#ui/data/useAction';
import { keptTyping, useKeptTyping } from '#ui/dialogs/keptTyping';
import { useUnsaved } from '#ui/dialogs/unsaved';
import type { SignatureHandle } from '#ui/inputs/SignaturePad';
import { patientName } from '#ui/people/patientFacts';
import { lacksConnection, takeSignature } from '../prescribing/prescribeAndSign';
import { usePrescriptions } from '../prescribing/usePrescriptions';
import type { OpenVisit, OutpatientVisitFormProps } from './OutpatientVisitForm';
import { saveVisit, type VisitProgress } from './saveVisit';
import { useDraftKeeping } from './useDraftKeeping';
import { useVisitAppointment } from './useVisitAppointment';
import { useVisitWords } from './useVisitWords';
import { readVisitDraft, type VisitDraft } from './visitDraft';
import {
  arrivedVisit,
  isAnotherVisitMeant,
  isOvertaken,
  openedMeanwhile,
  SEEN_ALREADY,
  settleVisit,
} from './visitMeanwhile';
import { type ChangeNotes, checkVisit, type MeasuredVitals } from './visitRecord';
import { visitSections } from './visitSections';

/**
 * Only spo2 goes by another name on the right, oxygenSaturation, so a key cannot simply be used in
 * place of its value.
 */
const MEASURES = {
  systolicBP: 'systolicBP',
  diastolicBP: 'diastolicBP',
  heartRate: 'heartRate',
  respiratoryRate: 'respiratoryRate',
  spo2: 'oxygenSaturation',
  temperature: 'temperature',
  weight: 'weight',
  height: 'height',
} as const;

const NEEDS_SIGNATURE = 'Please add your signature — it is required when prescriptions are present.';
const NEEDS_CONNECTION =
  'Restricted and non-formulary medicines need a pharmacy approval request, which requires a connection. Go online, or remove them before saving.';

/**
 * Progress is kept beside the draft, so that a restored form knows which visit it belonged to and
 * what had been sent.
 */
interface TypedVisit extends VisitDraft {
  progress: VisitProgress;
}

/** What was typed for this patient when the session ended; never over the draft of another visit that is open now. */
function typedFor(patientId: string, openVisit: OpenVisit | undefined) {
  const place = `visit ${patientId}`;
  const typed = keptTyping<TypedVisit>(place);
  // With v2 open and holding a draft, typing whose progress names v1, or no visit at all, belongs
  // elsewhere. An open visit without a draft has nothing to lose, so the typing is taken.
  const isOther = openVisit?.draft && typed && typed.progress?.openId !== openVisit.id;
  // The longer place keeps this form's typing beside that of the other visit instead of over it.
  return isOther ? { place: `${place} ${openVisit.id}` } : { place, typed };
}

/** All that a consultation holds while it is written, and saving it. */
export function useVisitForm({ patient, onSaved, onClose, ...props }: OutpatientVisitFormProps) {
  // The one that it began with: this draft must never be kept over that of another.
  const [openVisit] = useState(props.openVisit);
  const patientId = idOf(patient);
  const known = usePatientAllergies(patient);
  // The baseline for isSame, even where typing was restored: what came back then counts as unsaved
  // from the start.
  const [begun] = useState(() => readVisitDraft(openVisit?.draft));
  // Taken once, because isAnotherVisitMeant looks for visits that ended after this moment.
  const [begunAt] = useState(serverNow);
  const [{ place, typed }] = useState(() => typedFor(patientId, openVisit));
  const [first] = useState(() => (typed ? readVisitDraft(typed) : begun));
  const [notes, setNotes] = useState(first.notes);
  const [vitals, setVitals] = useState(first.vitals);
  const weighedNow = typedMeasure(vitals.weight ?? '');
  const rx = usePrescriptions(patient, known.allergies, first, weighedNow);
  const words = useVisitWords();
  const pad = useRef<SignatureHandle>(null);
  const [isSigned, setIsSigned] = useState(false);
  // A ref, because saveVisit writes into it during a save. Restored progress goes over the
  // defaults, but medicines comes last: it must be the memory that usePrescriptions works with.
  const progress = useRef<VisitProgress>({
    openId: openVisit?.id,
    signed: 0,
    // The session ended in the middle of a save: what the server has by then is not sent again.
    ...(typed?.progress?.isVisitSaved && typed.progress),
    medicines: rx.memory,
  });
  /** What the server has is no longer open to change: another save would not bring it there. */
  const [isRecorded, setIsRecorded] = useState(progress.current.isVisitSaved === true);

  const record = usePatientRecord(patientId);
  const fields = vitalMeasures(
    MEASURES,
    ageDaysOf(patient),
    { sex: patient.gender, lastWeight: rx.weight?.last },
    Boolean(record.data?.pregnancy),
  );
  const between = checkPressure()(vitals);
  // One sum for both kinds: a refused measure and a problem between the two pressures give 2, and
  // anything above 0 makes checkVisit refuse.
  const refusedVitals = countMeasures(fields, vitals).refused + Object.keys(between).length;
  const appointment = useVisitAppointment(patientId, props.appointmentId ?? '', first.appointmentId);
  const current = {
    notes,
    vitals,
    medicines: rx.queue,
    reported: begun.reported,
    appointmentId: appointment.id,
  };
  // Compared by content: a complaint typed and deleted again counts as unchanged. The appointment
  // is left out, so another one alone does not make the form written.
  const isSame = (['notes', 'vitals', 'medicines'] as const).every(
    part => JSON.stringify(current[part]) === JSON.stringify(begun[part]),
  );
  // A medicine that was begun but is not in the queue yet would be lost on leaving too.
  const isWritten = !isSame || rx.isStarted;
  const guard = useUnsaved(isWritten);
  const forget = useKeptTyping(
    place,
    isWritten ? { ...current, ...rx.kept, progress: progress.current } : undefined,
  );
  /** The notes that the open visit has, as far as this form knows. */
  const knownNotes = useRef(begun.notes);
  const kept = useDraftKeeping({
    visitId: openVisit?.id,
    draft: current,
    isWritten: isWritten && !isRecorded,
    // The ref is read when the question is asked, so it compares with the notes known then and not
    // with those of an earlier render.
    isOvertaken: visitId => isOvertaken(patientId, visitId, knownNotes.current),
    // Without this step, the form's own last draft would look like the writing of somebody else.
    onKept: draft => {
      knownNotes.current = draft.notes;
    },
  });

  // The function form gets the latest notes, so two changes before the next render do not undo
  // each other.
  const change: ChangeNotes = changes =>
    setNotes(before => ({ ...before, ...(typeof changes === 'function' ? changes(before) : changes) }));

  const { items, error: wrongMedicine } = rx.collect();
  // Recorded notes are closed to change, so a further save is held up by its medicines alone.
  const wrongVisit = isRecorded ? '' : checkVisit(notes, refusedVitals);
  // The first reason wins: notes and vital signs, then medicines, then the signature.
  const lacking = wrongVisit || wrongMedicine || (items.length > 0 && !isSigned ? NEEDS_SIGNATURE : '');
  /** What the last save was refused for, before anything was sent. */
  const [asked, ask] = useState('');

  const saving = useAction(
    async (keepOpen: boolean): Promise<string> => {
      if (!wrongVisit) rx.showProblems();
      // Set before the throw, so that the effect below can tell when this reason no longer holds.
      ask(lacking);
      if (lacking) throw new Error(lacking);
      if (!patientId) throw new Error('Patient information is missing.');
      const lines = await rx.linesOfNow(items);
      // Checked before anything is sent, so that no visit is recorded without the medicines it was
      // saved with.
      if (lacksConnection(lines)) throw new Error(NEEDS_CONNECTION);
      const { isVisitSaved } = progress.current;
      if (!keepOpen && !isVisitSaved && !(await isVisitEndMeant(patientId, patientName(patient), vitals)))
        throw new Error(VISIT_STAYS_OPEN);
      // Another window, or a colleague, may have opened the visit since: two saves would replace each other.
      if (!isVisitSaved) progress.current.openId ??= await openedMeanwhile(patientId);
      const { openId } = progress.current;
      // Looked for only where the visit is to end and is not known to be saved: an earlier try may
      // have arrived although its answer was lost.
      const arrivedId =
        isVisitSaved || keepOpen ? undefined : await arrivedVisit(patientId, notes, progress.current);
      progress.current.arrivedId = arrivedId;
      // Without this, a visit that arrived would itself be found as one that ended meanwhile, and
      // the doctor asked about it.
      const isThere = isVisitSaved || arrivedId !== undefined;
      if (
        !isThere &&
        !(await isAnotherVisitMeant(patientId, patientName(patient), begunAt, progress.current))
      )
        throw new Error(SEEN_ALREADY);
      const settled =
        openId && !isThere ? await settleVisit(patientId, openId, knownNotes.current, notes) : notes;
      // The form shows what was decided, so a try that fails after this goes on from the settled
      // notes.
      if (settled !== notes) setNotes(settled);
      const signature = items.length > 0 ? await takeSignature(pad.current, 'visit') : undefined;
      const plan = {
        patientId,
        clinicianId: idOf(getCurrentUser()),
        notes: settled,
        measured: enteredMeasures(fields, vitals) as MeasuredVitals,
        accepted: words.accepted,
        keepOpen,
        lines,
        signature,
        row: patient,
        reported: begun.reported,
        appointmentId: appointment.id,
      };
      // Also after a throw: the visit may be recorded by then, and the form must close its fields.
      const { medicines, problems } = await saveVisit(plan, progress.current).finally(() =>
        setIsRecorded(progress.current.isVisitSaved === true),
      );
      // Failed lines stay in the queue for the next try; the others leave it, so they are not
      // prescribed twice.
      rx.drop(medicines.filter(({ state }) => state !== 'failed').map(({ line }) => line.id));
      // Two problems read as "not vital signs (Heart rate), nor 1 prescription(s)". The throw
      // keeps the form open with what is left.
      if (problems.length > 0)
        throw new Error(
          `Visit saved, but not ${problems.join(', nor ')}. Save again to send only what failed.`,
        );
      // Reached only without problems. The guard is released and the kept typing dropped before
      // onClose takes the form away.
      guard.saved();
      forget();
      const { signed, isKeptOpen = false } = progress.current;
      onSaved?.({ keptOpen: isKeptOpen });
      onClose();
      const also = signed > 0 ? `, ${counted(signed, 'medicine')} prescribed` : '';
      // No server takes the time of a late visit.
      const late = getIsNetworkAvailable()
        ? ''
        : '. The record will show the time at which it is sent: write the time of the visit into the notes.';
      return `Visit of ${patientName(patient)} saved${also}${late}`;
    },
    { done: said => said, failed: 'Failed to submit visit. Please try again.' },
  );

  // A save refused for the signature leaves that text in asked; signing empties lacking, and the
  // message goes. Errors of the server leave asked empty, so they stay.
  const isGiven = asked !== '' && asked !== lacking;
  const { clearError } = saving;
  useEffect(() => {
    if (!isGiven) return;
    ask('');
    clearError();
  }, [isGiven, clearError]);

  return {
    known,
    toldAtDesk: appointment.reason,
    notes,
    change,
    words,
    vitals: {
      fields,
      texts: vitals,
      problems: between,
      disabled: isRecorded || saving.busy,
      onChange: (key: string, text: string) => setVitals(before => ({ ...before, [key]: text })),
    },
    rx,
    pad,
    setIsSigned,
    isRecorded,
    saving,
    save: (keepOpen: boolean) => void saving.run(keepOpen),
    leave: () => guard.leave(onClose),
    sections: visitSections({
      notes,
      vitals,
      refusedVitals,
      medicines: rx.queue.length,
      isMedicineStarted: rx.isStarted,
      isSigned,
    }),
    draftText: kept.failed
      ? 'Draft not saved: no connection'
      : kept.at
        ? `Draft saved ${formatTime(kept.at)}`
        : '',
  };
}

export type VisitForm = ReturnType<typeof useVisitForm>;
