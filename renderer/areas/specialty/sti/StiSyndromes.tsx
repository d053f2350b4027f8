/*
 * Offers the syndromes that fit the client's sex as rows to tick, and takes a saved regimen on to
 * the pharmacy. Ticks, regimens and texts belong to the caller: a row reports its new entry, and
 * the whole set goes up. Sending starts from the saved diagnosis instead, so `StiPrescribeLine`
 * first compares it with the screen. Once orders exist, `SentLine` checks them against the regimen
 * and offers what is missing through the same `Send` dialog. Visit and client come from
 * `useStiVisit`, so the form around it has to provide that context.
 */
import { Alert, Button, Checkbox, Radio, Text, TextInput } from '@mantine/core';
import { IconAlertTriangle, IconCheck } from '@tabler/icons-react';
import { useState } from 'react';
import { departmentWorkspaceService } from '#areas/departments/services/departmentWorkspaceService';
import type { FormInputProps } from '#areas/forms/shared/formTypes';
import { usePatientAllergies } from '#areas/patients/services/usePatientAllergies';
import { knownAllergyTo } from '#areas/pharmacy/services/medicineChecks';
import type { AllergyState } from '#core/clinical/allergyState';
import { counted } from '#core/display/counts';
import { ApiError } from '#core/http/ApiError';
import { inside } from '#core/kit/answers';
import { formatDateTime } from '#core/kit/dates';
import { useLoaded } from '#ui/data/useLoaded';
import {
  type ClinicDrug,
  clinicMedicines,
  drugLine,
  lostDrugs,
  missingDrugs,
} from '../services/clinicMedicines';
import type { StiDiagnosis, StiRegimen, StiSyndrome } from '../services/stiRecords';
import { appliesToSex } from '../shared/clinicHelpers';
import { SendMedicines } from '../shared/SendMedicines';
import { ASK_WHICH_ALLERGY, toldIn, withTold } from '../shared/toldAllergies';
import { isLocked, type StiVisitProps, useStiVisit, visitNow } from './stiContext';
import { isExcluded, prescribedLines, type SyndromeEntries, type SyndromeEntry } from './stiWords';

/** What the client said in the interview, as long as it stands in no record. */
const toldAllergies = ({ visit, episode }: Pick<StiVisitProps, 'visit' | 'episode'>) =>
  toldIn([visit, ...episode.visits].map(({ answers }) => answers));

interface StiSyndromesProps {
  /**
   * Keyed by the value of the syndrome. A key that is there means ticked, even while its regimen
   * and text are still empty.
   */
  entries: SyndromeEntries;
  /**
   * Gets the complete new set, not just the row that changed.
   */
  onChange: (entries: SyndromeEntries) => void;
  /** Of a review, which has no place for somebody without a syndrome. */
  isReview?: boolean;
}

/** The syndromes that somebody of this sex can have, each with its treatment. */
export function StiSyndromes({ entries, onChange, isReview = false }: StiSyndromesProps) {
  const visit = useStiVisit();
  const { client, episode } = visit;
  const known = usePatientAllergies({ _id: client.record.patientId });
  const told = toldAllergies(visit);
  // Joined before the rows are drawn, so an allergy that was only told in the interview marks a
  // regimen just as one from the patient's record does.
  const allergies = withTold(known.allergies, told);
  // Only the offer is filtered. An entry whose syndrome is not offered here stays in `entries` and
  // is passed on with the others.
  const offered = client.catalogue.syndromes.filter(
    each => appliesToSex(each, episode.sexRecorded) && !(isReview && each.value === 'ASYMPTOMATIC'),
  );
  return (
    <div className="st-syndromes">
      {told.isUnnamed && (
        <Alert role="alert" color="red" icon={<IconAlertTriangle size={18} />} p="xs">
          {ASK_WHICH_ALLERGY}
        </Alert>
      )}
      {offered.map(syndrome => (
        <StiSyndromeRow
          key={syndrome.value}
          syndrome={syndrome}
          entries={entries}
          isReview={isReview}
          allergies={allergies}
          onChange={entry => {
            // Unticking takes the key out instead of leaving it undefined: with A and B ticked,
            // unticking A hands up a set with B alone.
            const { [syndrome.value]: _, ...others } = entries;
            onChange(entry ? { ...others, [syndrome.value]: entry } : others);
          }}
        />
      ))}
    </div>
  );
}

/** The same as an input of the treatment step. */
export const SyndromesField = ({ field, value, onChange }: FormInputProps) => (
  <StiSyndromes
    entries={inside(value) as unknown as SyndromeEntries}
    onChange={entries => onChange(field.code, entries)}
  />
);

/**
 * A row gets all entries and not just its own, because `isExcluded` judges it by what else is
 * ticked.
 */
interface StiSyndromeRowProps extends Pick<StiSyndromesProps, 'entries' | 'isReview'> {
  syndrome: StiSyndrome;
  allergies: AllergyState;
  /** Without an entry it is not ticked. */
  onChange: (entry: SyndromeEntry | undefined) => void;
}

/**
 * Gives the message for the first medicine of the regimen that meets an allergy, or undefined if
 * none does. With two medicines of which only the second is a problem, the empty result of the
 * first is passed over.
 */
const allergyIn = ({ drugs }: StiRegimen, allergies: AllergyState) =>
  drugs
    .map(({ medicationName, route }) => knownAllergyTo({ drug: medicationName, route }, allergies))
    .find(Boolean);

function StiSyndromeRow({ syndrome, entries, isReview, allergies, onChange }: StiSyndromeRowProps) {
  const visit = useStiVisit();
  const locked = isLocked(visit);
  const { value, label, regimens } = syndrome;
  // What is on the screen; `saved` below is what the record holds. The two differ until the step
  // is saved.
  const entry = entries[value];
  const saved = visit.visit.diagnoses.find(each => each.syndrome === value);
  // One order is enough to freeze the tick and the regimen, so that the record keeps naming what
  // was sent. The text stays open until the visit is locked. An unsaved syndrome counts as 0
  // orders.
  const isPrescribed = (saved?.prescriptionIds.length ?? 0) > 0;
  // OTHER has a text in any case, the rest only if there is no regimen to choose. A syndrome with
  // two regimens shows two radio buttons and no text; ASYMPTOMATIC without regimens shows neither.
  const hasText = value === 'OTHER' || (regimens.length === 0 && value !== 'ASYMPTOMATIC');
  const textLabel = isReview || value === 'OTHER' ? 'Diagnosis / treatment' : 'Treatment given';
  // Unticking drops the entry together with its text and regimen, so ticking again starts afresh
  // and does not bring them back.
  return (
    <section data-on={entry ? true : undefined} aria-label={label}>
      <Checkbox
        label={<b>{label}</b>}
        checked={entry !== undefined}
        disabled={locked || isPrescribed || isExcluded(value, entries)}
        onChange={event =>
          onChange(
            event.currentTarget.checked
              ? // The only regimen is the one that is meant; of several nobody has chosen any.
                { regimenCode: regimens.length === 1 ? regimens[0]!.code : '', otherText: '' }
              : undefined,
          )
        }
      />
      {entry && regimens.length > 0 && (
        <Radio.Group
          aria-label={`Regimen for ${label}`}
          value={entry.regimenCode}
          onChange={regimenCode => onChange({ ...entry, regimenCode })}
        >
          {regimens.map(regimen => {
            // Shown as the error of the radio button, which can still be chosen: the allergy warns
            // here but does not forbid.
            const danger = allergyIn(regimen, allergies);
            return (
              <Radio
                key={regimen.code}
                value={regimen.code}
                label={regimen.label}
                disabled={locked || isPrescribed}
                error={danger}
              />
            );
          })}
        </Radio.Group>
      )}
      {entry && regimens.length > 0 && (
        <StiPrescribeLine syndrome={syndrome} saved={saved} regimenCode={entry.regimenCode} />
      )}
      {entry && hasText && (
        <TextInput
          label={textLabel}
          maxLength={300}
          disabled={locked}
          value={entry.otherText}
          onChange={event => onChange({ ...entry, otherText: event.currentTarget.value })}
        />
      )}
    </section>
  );
}

interface StiPrescribeLineProps {
  syndrome: StiSyndrome;
  /**
   * As the record holds it; undefined while the syndrome is ticked but not yet saved.
   */
  saved: StiDiagnosis | undefined;
  /** As it is chosen on the screen. */
  regimenCode: string;
}

/** How far the treatment has got: to be saved, to be sent, sent, or sent only in part. */
export function StiPrescribeLine({ syndrome, saved, regimenCode }: StiPrescribeLineProps) {
  const { client, visit } = useStiVisit();
  const [isSending, setIsSending] = useState(false);
  if (!saved) return <Hint>Save the treatment step to send it to pharmacy.</Hint>;
  // Looked up by the saved code, not the one on the screen, so the medicines listed are those of
  // the record. A code that the catalogue doesn't have gives undefined.
  const regimen = syndrome.regimens.find(({ code }) => code === saved.regimenCode);
  // Comes before any comparison with the screen: once there are orders, what matters is how they
  // stand.
  if (saved.prescriptionIds.length > 0) return <SentLine saved={saved} regimen={regimen} />;
  // An empty saved code is settled before the comparison below, where null and the '' of the
  // screen would count as different. With nothing chosen on either side there is nothing to say.
  if (!saved.regimenCode)
    return regimenCode ? <Hint>Regimen changed: save the treatment step first.</Hint> : null;
  if (regimenCode !== saved.regimenCode) return <Hint>Regimen changed: save the treatment step first.</Hint>;
  // From here on the screen and the record agree. Without a list of medicines there is nothing
  // that could be ordered from here.
  if (!regimen || regimen.drugs.length === 0)
    return <Hint>Dosed by weight: prescribe it from the patient record.</Hint>;
  // Needs a prescriber, the right to edit and a visit that isn't voided. `signedAt` is not looked
  // at here, so the signature alone does not take the button away.
  const maySend = client.record.canPrescribe && client.canEdit && !visit.voided;
  return (
    <div className="st-drugs">
      {regimen.drugs.map(drug => (
        <p key={drug.medicationName}>{drugLine(drug)}</p>
      ))}
      {maySend ? (
        <Button size="xs" variant="light" disabled={client.writes.busy} onClick={() => setIsSending(true)}>
          Send to pharmacy
        </Button>
      ) : (
        <Hint>On the Treatment tab as recommended. A prescriber (doctor / HEO) sends it to pharmacy.</Hint>
      )}
      {isSending && (
        <Send drugs={regimen.drugs} doses={regimen.doses} saved={saved} onClose={() => setIsSending(false)} />
      )}
    </div>
  );
}

const Hint = ({ children }: { children: string }) => (
  <Text size="sm" c="dimmed">
    {children}
  </Text>
);

interface SendProps {
  /**
   * The whole regimen, or with `isRest` just the medicines that are missing. Only in the second
   * case are the orders made from this list.
   */
  drugs: readonly ClinicDrug[];
  /** A week apart. */
  doses?: number;
  saved: StiDiagnosis;
  /** The others were sent before: these are ordered one by one. */
  isRest?: boolean;
  /**
   * A further loader to refresh beside those of the panel, such as the orders that `SentLine` has
   * read.
   */
  reload?: { reload: () => Promise<void> };
  onClose: () => void;
}

/**
 * Has two ways of sending behind one dialog. The first prescription goes to the server as a
 * syndrome of the visit; the missing rest is ordered medicine by medicine. Both answer with
 * `warnings`, which tell what was done.
 */
function Send({ drugs, doses = 1, saved, isRest = false, reload, onClose }: SendProps) {
  const visit = useStiVisit();
  const { departmentId, enrolmentId, record, name, writes } = visit.client;
  // `panel` may be undefined, a single loader or a list; further down it is flattened into one
  // array together with `reload`.
  const { reload: panel, done, onDone } = writes.after(onClose);
  return (
    <SendMedicines
      patientId={record.patientId}
      name={name}
      told={toldAllergies(visit)}
      medicines={drugs}
      notice={
        doses > 1 && (
          <Text size="sm" mb="sm">
            {doses} doses are ordered, a week apart: the first today.
          </Text>
        )
      }
      submit={drugs.length === 1 ? `Send ${drugs[0]!.medicationName}` : 'Send to pharmacy'}
      reload={[...[panel ?? []].flat(), ...(reload ? [reload] : [])]}
      done={done}
      onDone={onDone}
      send={async overrideReasons => {
        if (isRest) {
          // A colleague may have sent them meanwhile, or the press before this one a part of them.
          const rest = missingDrugs(drugs, await clinicMedicines.ordersOf(record.patientId), saved);
          // One after the other, so a failure stops the loop and leaves the earlier orders
          // standing. If A, B and C are missing and B fails, A is ordered, and the next press
          // works out the rest again and goes on with B and C.
          for (const drug of rest)
            await clinicMedicines.orderOne(record.patientId, drug, overrideReasons[drug.medicationName]);
          return {
            warnings: [
              rest.length > 0
                ? `Sent to pharmacy: ${namesOf(rest)}`
                : `${namesOf(drugs)} was sent meanwhile: nothing was ordered now.`,
            ],
          };
        }
        // The request below names the syndrome but not the regimen, so a change made meanwhile has
        // to be noticed before it is sent.
        const now = (await visitNow(visit)).diagnoses.find(each => each.syndrome === saved.syndrome);
        // A diagnosis that has been removed meanwhile gives undefined, which also differs from the
        // saved code and stops the sending.
        if (now?.regimenCode !== saved.regimenCode) {
          // Not waited for, so the message below appears without delay while the panel is
          // refreshed.
          void writes.reload();
          throw new ApiError(
            'A colleague has chosen another regimen meanwhile. Nothing was sent: close this and look at it again.',
          );
        }
        const answer = await departmentWorkspaceService.prescribeSti(
          departmentId,
          enrolmentId,
          visit.visit._id,
          {
            syndrome: saved.syndrome,
            overrideReasons,
          },
        );
        // The server's own warnings come after the lines on what was prescribed; anything that
        // isn't a list counts as none.
        const own = Array.isArray(answer.warnings) ? answer.warnings : [];
        return { ...answer, warnings: [...prescribedLines(answer), ...own] };
      }}
      onClose={onClose}
    />
  );
}

const namesOf = (drugs: readonly ClinicDrug[]) =>
  drugs.map(({ medicationName }) => medicationName).join(', ');
/**
 * Stands in until the orders are loaded. It does not mean that they are complete, which is why
 * `isKnown` also asks for the data itself.
 */
const NOTHING_LOST: ReturnType<typeof lostDrugs> = { unsent: [], cancelled: [] };

/** A regimen counts as sent only as long as all of its medicines stand: nobody may go home half treated. */
function SentLine({ saved, regimen }: { saved: StiDiagnosis; regimen: StiRegimen | undefined }) {
  const { client } = useStiVisit();
  // The dialog also needs something missing, so it goes away once the reloaded orders are
  // complete, even if this is still true.
  const [isSending, setIsSending] = useState(false);
  const { prescriptionIds, prescribedAt } = saved;
  // Without a regimen in the catalogue there is nothing to compare with: no orders are loaded, and
  // the number of stored prescriptions is shown as it is.
  const drugs = regimen?.drugs ?? [];
  // Taken from the record alone, so it is known before the orders are: 1 prescription for 2
  // medicines is partial. A full number does not yet show that none was cancelled.
  const isPartial = prescriptionIds.length < drugs.length;
  const { patientId, canPrescribe } = client.record;
  const orders = useLoaded({
    choice: [patientId],
    when: drugs.length > 0,
    load: signal => clinicMedicines.ordersOf(patientId, signal),
    changes: ['medications'],
  });
  const { unsent, cancelled } = orders.data ? lostDrugs(drugs, orders.data, saved) : NOTHING_LOST;
  const missing = [...unsent, ...cancelled];
  // A regimen of 3 doses adds "doses 2–3"; a single dose adds nothing.
  const doses = regimen && regimen.doses > 1 ? ` · doses 2–${regimen.doses} booked as clinic follow-ups` : '';
  const isKnown = orders.data !== undefined && (isPartial || missing.length > 0);
  // With 3 medicines of which one was cancelled, 3 prescriptions are stored but 3 − 1 = 2 are
  // counted. If 2 are stored and the third was ordered on its own, nothing is missing and all 3
  // count.
  const sent = isKnown ? drugs.length - missing.length : prescriptionIds.length;
  const names = namesOf(missing);
  return (
    <div className="st-drugs">
      {sent > 0 && (
        <p className="st-sent">
          <IconCheck size={14} aria-hidden="true" /> Sent to pharmacy {formatDateTime(prescribedAt)} ·{' '}
          {counted(sent, 'order')}
          {doses}
        </p>
      )}
      {!isPartial && !orders.data && Boolean(orders.error) && (
        <Hint>Whether the pharmacy still has them could not be checked.</Hint>
      )}
      {isPartial && !orders.data && (
        <Alert color="yellow" icon={<IconAlertTriangle size={18} />} p="xs">
          {prescriptionIds.length} of {drugs.length} medicines were sent.{' '}
          {Boolean(orders.error) && (
            <Button size="compact-xs" variant="white" onClick={() => void orders.reload()}>
              Find out which are missing
            </Button>
          )}
        </Alert>
      )}
      {missing.length > 0 && (
        <Alert role="alert" color="red" icon={<IconAlertTriangle size={18} />} p="xs">
          {unsent.length > 0 && <b>NOT sent: {namesOf(unsent)}. </b>}
          {cancelled.length > 0 && <b>Cancelled: {namesOf(cancelled)}. </b>}
          The treatment is not complete without it.{' '}
          {canPrescribe && client.canEdit && (
            <Button size="compact-xs" color="red" variant="white" onClick={() => setIsSending(true)}>
              Send {names}
            </Button>
          )}
        </Alert>
      )}
      {isSending && missing.length > 0 && (
        <Send isRest drugs={missing} saved={saved} reload={orders} onClose={() => setIsSending(false)} />
      )}
    </div>
  );
}
