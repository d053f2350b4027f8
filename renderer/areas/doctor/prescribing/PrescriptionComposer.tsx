/*
 * Renders the page on which medicines for one patient are written, checked and signed.
 * `usePrescriptions` holds the form's draft and the queue, and search, favourites, form and queue
 * all work on that one `rx` object. Continue runs `sending`, which validates, collects the lines,
 * takes the signature and sends; signed lines then move from the queue into `signedLines`. A
 * partly failed send keeps what failed for another try. Unsent work is kept under the patient's
 * id.
 */
import { Alert, Button, Text } from '@mantine/core';
import { useEffect, useRef, useState } from 'react';
import { PrescriptionEstimatedTotal } from '#areas/billing/shared/PrescriptionCost';
import { usePatientAllergies } from '#areas/patients/services/usePatientAllergies';
import { searchPrescribableDrugs } from '#areas/pharmacy/services/facilityFormularyCache';
import type { MedicationOrder } from '#areas/pharmacy/services/medicationOrder';
import { counted } from '#core/display/counts';
import { getUserDisplayName } from '#core/display/names';
import { idOf } from '#core/kit/answers';
import { formatTime, timeNow } from '#core/kit/dates';
import { getIsNetworkAvailable } from '#core/offline/availability';
import { getCurrentUser } from '#core/session/sessionStore';
import { MedicineLine } from '#ui/clinical/MedicineLine';
import { ActionError } from '#ui/data/ActionError';
import { useAction } from '#ui/data/useAction';
import { keptTyping, useKeptTyping } from '#ui/dialogs/keptTyping';
import { useUnsaved } from '#ui/dialogs/unsaved';
import { type SignatureHandle, SignaturePad } from '#ui/inputs/SignaturePad';
import { PageCard } from '#ui/page/PageCard';
import { PatientBar } from '#ui/people/PatientBar';
import { patientName } from '#ui/people/patientFacts';
import { patientDeath } from '#ui/people/patientIdentity';
import type { OrderPatient, VisitLink } from '../shared/orderTypes';
import { describeCheckedPatient } from './assist/medicineSuggestions';
import { useMedicineSuggestions } from './assist/useAssist';
import { Favorites } from './Favorites';
import { readPrescription } from './keptPrescription';
import { MedicineForm } from './MedicineForm';
import { MedicineSearch } from './MedicineSearch';
import { takenInWords } from './otherOrders';
import { PrescriptionQueue } from './PrescriptionQueue';
import {
  APPROVAL_NEEDS_CONNECTION,
  lacksConnection,
  prescribeAndSign,
  stockNotice,
  takeSignature,
} from './prescribeAndSign';
import { draftFacts, draftOfOrder, type PrescriptionLine, toMedicationOrderBody } from './prescriptionDraft';
import { usePrescriptions } from './usePrescriptions';
import './prescribing.css';

export interface PrescriptionComposerProps {
  patient: OrderPatient;
  /**
   * May be missing. The pad then gets no encounter id, the form is not told that it is on a ward,
   * and a medicine due at once still brings the sentence about telling the nurse, because only an
   * `outpatient` visit leaves it out.
   */
  visitLink?: VisitLink;
  /** A medicine that is changed: what the patient takes now stands in the form to begin with. */
  instead?: MedicationOrder;
  /** Called as it closes, when at least one medicine was ordered and signed. */
  onPrescribed?: () => void;
  onClose: () => void;
}

interface SignedLine extends PrescriptionLine {
  /** The time, as it is read. */
  at: string;
}

/** Medicines for one patient: found, written as the nurse will read them, checked and signed. */
export function PrescriptionComposer(props: PrescriptionComposerProps) {
  const { patient, visitLink, onPrescribed, onClose } = props;
  const patientId = idOf(patient);
  const known = usePatientAllergies(patient);
  // The patient's id is part of the key, so that what was typed for one patient does not turn up
  // for another.
  const place = `prescription ${patientId}`;
  // Read once, on the first render, so that what is stored while typing does not start the form
  // anew.
  const [first] = useState(() => readPrescription(keptTyping(place)));
  const rx = usePrescriptions(patient, known.allergies, first);
  const { patient: checked } = useMedicineSuggestions([], patientId);
  const [text, setText] = useState('');
  const [notices, setNotices] = useState<readonly string[]>([]);
  const [signedLines, setSignedLines] = useState<readonly SignedLine[]>([]);
  const [isSigned, setIsSigned] = useState(false);
  const pad = useRef<SignatureHandle>(null);
  // Fills the form from `instead`, but only where nothing was kept: a kept form or a single kept
  // medicine wins over it. The ref holds the closure of the first render, so a later change of
  // `instead` does not overwrite what is being written.
  const takeUp = useRef(() => {
    const isEmpty = !first.form && first.medicines.length === 0;
    if (props.instead && isEmpty) rx.renew(draftOfOrder(props.instead));
  });
  useEffect(() => takeUp.current(), []);
  const isWritten = rx.isStarted || rx.queue.length > 0;
  const guard = useUnsaved(isWritten);
  const forget = useKeptTyping(place, isWritten ? rx.kept : undefined);
  const isDead = patientDeath(patient) !== '';
  const name = patientName(patient);

  // The first letters find something at once.
  useEffect(() => void searchPrescribableDrugs('', 1, { prices: false }).catch(() => {}), []);

  // What the pharmacy lacks, and what failed, has to be read before the prescription goes out of sight.
  const wasPrescribed = useRef(false);
  // `wasPrescribed` is a ref because the running action calls `close` from the render in which it
  // began; state set during the send would still be old there.
  const close = () => {
    if (wasPrescribed.current) onPrescribed?.();
    onClose();
  };
  // The back button and Close go through the guard. The action calls `close` itself, having first
  // told the guard that all is saved.
  const leave = () => guard.leave(close);

  const sending = useAction(
    async (): Promise<string> => {
      if (!isSigned) throw new Error('Please add your signature before continuing.');
      if (!patientId) throw new Error('Patient information is missing.');
      // With one medicine in the queue and another begun in the form, it stops here. With an empty
      // queue it goes on, so a medicine that stands only in the form gets as far as `collect`.
      if (rx.queue.length > 0 && rx.isStarted)
        throw new Error(
          'You have an unsaved medication in the form — click "Add In Rx" to queue it, or clear the form, before continuing.',
        );
      rx.showProblems();
      const { items, error } = rx.collect();
      if (error) throw new Error(error);
      if (items.length === 0) throw new Error('Choose a medicine first.');
      const lines = await rx.linesOfNow(items);
      // Stands before the signature is taken, so that no signature is used for a prescription held
      // up by the connection.
      if (lacksConnection(lines)) throw new Error(APPROVAL_NEEDS_CONNECTION);
      setNotices([]);
      const signature = await takeSignature(pad.current, 'medication');
      const how = { patientId, visit: visitLink, signature, memory: rx.memory };
      const outcomes = await prescribeAndSign(lines, how);
      // `done` and `failed` can overlap. An outcome that is neither `signed` nor `failed` leaves
      // the queue, so the next try does not send it again, yet its problem is reported. With one
      // of each among three lines, two are dropped and the message says 1 of 3 sent and 2 failed.
      const done = outcomes.filter(({ state }) => state !== 'failed');
      const signed = outcomes.filter(({ state }) => state === 'signed');
      const failed = outcomes.filter(({ state }) => state !== 'signed');
      // Has to come before the throw below, or a retry would send the signed medicines a second
      // time.
      rx.drop(done.map(({ line }) => line.id));
      const found = outcomes.map(stockNotice).filter(notice => notice !== undefined);
      setNotices([...new Set(found)]);
      const at = formatTime(timeNow());
      // Added to what earlier tries signed: two medicines from the first try and one from the
      // second give three in the list.
      setSignedLines(before => [...before, ...signed.map(({ line }) => ({ ...line, at }))]);
      wasPrescribed.current ||= signed.length > 0;
      if (failed.length > 0)
        throw new Error(
          `${signed.length} of ${lines.length} prescription(s) sent successfully. ${failed.length} failed: ${failed
            .map(({ problem }) => problem)
            .join('; ')}. Fix the issue and click Continue to retry just the failed one(s).`,
        );
      // Reached only when every line was signed. After a failure the pad, the guard and the kept
      // typing are not cleared here, so the retry can go on from them.
      pad.current?.clear();
      guard.saved();
      forget();
      // A stock notice keeps the page open so that it can be read; the Close button then appears
      // instead.
      if (found.length === 0) close();
      const isDueNow = signed.some(({ line }) => line.data.fhirPriority === 'stat');
      const more = [
        !getIsNetworkAvailable() && 'The record will show the time at which it is sent.',
        isDueNow && visitLink?.encounterType !== 'outpatient' && 'Tell the nurse as well: it is due at once.',
      ].filter(Boolean);
      const said = `${counted(signed.length, 'medicine')} prescribed for ${name}`;
      return more.length > 0 ? [`${said}.`, ...more].join(' ') : said;
    },
    { done: said => said, failed: 'Failed to prescribe medication. Please try again.' },
  );

  // Why it could not be sent was said of what stood there then.
  const written = JSON.stringify([
    isSigned,
    [rx.draft, ...rx.queue.map(({ data }) => data)].map(data => [
      toMedicationOrderBody(data, patientId),
      data.approvalReason,
    ]),
  ]);
  // Remembers an error together with the writing it was about. A new error is stored with the
  // present text; if the approval reason is then edited while the same error stands, `written`
  // differs and the error is cleared. Signing does the same, since `isSigned` is part of the text.
  const failedAt = useRef({ error: '', written });
  const { error, clearError } = sending;
  useEffect(() => {
    if (failedAt.current.error !== error) failedAt.current = { error, written };
    else if (error && failedAt.current.written !== written) clearError();
  }, [error, written, clearError]);

  const count = rx.queue.length;
  /** All of it is signed, and nothing else was begun. */
  const isDone = signedLines.length > 0 && count === 0 && !rx.isStarted;
  // The pad is hidden rather than removed once all is signed, so its ref and `isSigned` carry on
  // if another medicine is begun. Favourites still show for `a` and go at `am`, since they need
  // fewer than two trimmed characters.
  return (
    <div className="rx-page">
      <PatientBar patient={patient} {...known} onBack={leave} backLabel="Close prescription" />
      {isDead && (
        <Alert color="critical" mb="md">
          No medicine can be prescribed for somebody who has died.
        </Alert>
      )}
      <div className="rx-sheet">
        <PageCard flush>
          <MedicineSearch of={rx} allergies={known.allergies} text={text} onText={setText} />
          {text.trim().length < 2 && <Favorites of={rx} />}
          <p className="rx-checked">
            {describeCheckedPatient(checked, known.allergies, rx.weight) ?? 'Not checked for this patient'}
          </p>
          {rx.taken && <p className="rx-checked">{takenInWords(rx.taken)}</p>}
        </PageCard>
        <PageCard flush>
          <MedicineForm of={rx} isOnWard={visitLink?.encounterType === 'inpatient'} />
        </PageCard>
        <PageCard title="Prescription" count={count}>
          {notices.length > 0 && (
            <Alert color="warning" mb="sm" role="status">
              {notices.map(notice => (
                <p key={notice}>{notice}</p>
              ))}
            </Alert>
          )}
          <ActionError of={sending} />
          {count === 0 && !rx.isStarted && notices.length === 0 && (
            <Text size="sm" c="dimmed" mb="sm">
              No medicine added yet.
            </Text>
          )}
          {signedLines.length > 0 && (
            <ul className="rx-signed" aria-label="Signed">
              {signedLines.map(({ id, at, data }) => (
                <li key={id + at}>
                  <b>Signed {at}:</b> <MedicineLine of={draftFacts(data)} />
                </li>
              ))}
            </ul>
          )}
          <PrescriptionQueue of={rx} busy={sending.busy} />
          <PrescriptionEstimatedTotal items={rx.queue} />
          {isDone && (
            <Button fullWidth mt="sm" onClick={leave}>
              Close
            </Button>
          )}
          <div hidden={isDone}>
            <SignaturePad
              ref={pad}
              label={getUserDisplayName(getCurrentUser() ?? {})}
              showESignature
              encounterId={visitLink?.encounterId}
              onSignedChange={setIsSigned}
              disabled={sending.busy || isDead}
            />
            <Button
              fullWidth
              mt="sm"
              // As long as a medicine is being written, adding it is the next step.
              variant={count > 0 && !rx.isStarted ? 'filled' : 'default'}
              loading={sending.busy || rx.checking}
              disabled={isDead}
              onClick={() => sending.run()}
            >
              Continue
            </Button>
            <Text size="xs" c="gray.7" mt={6} ta="center">
              {count > 0 && rx.isStarted
                ? `${rx.draft.drug || 'A medicine'} is still in the form.`
                : `Signs for ${name}`}
            </Text>
          </div>
        </PageCard>
      </div>
    </div>
  );
}
