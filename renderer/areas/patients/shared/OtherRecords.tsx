import { Text } from '@mantine/core';
import { askPerson } from '#ui/dialogs/usePrompt';
import { Toast } from '#ui/feedback/Toast';
import { IdentityLine } from '#ui/people/IdentityLine';
import { patientDeath } from '#ui/people/patientIdentity';
import type { Duplicate } from '../services/patient';
import type { DuplicateQuery } from '../services/patientRegistry';
import { patientService } from '../services/patientService';

/** A server may leave them out for whom it finds: that is not "none". */
function Allergies({ of: { allergies } }: { of: Duplicate }) {
  if (!allergies) return 'Allergies are not shown here';
  return allergies.length > 0 ? <b>Allergies: {allergies.join(', ')}</b> : 'No allergies are recorded there';
}

const whereNow = (patient: Duplicate): string =>
  patientDeath(patient) ||
  [patient.visit.ward || patient.visit.department, patient.visit.bed].filter(Boolean).join(' · ');

/** Of a common name dozens are known: whoever has a patient waiting reads no longer list. */
const SHOWN_RECORDS = 5;

/** Records that may be of the person at hand, each with what has to be known before anybody treats them. */
export function OtherRecords({ records }: { records: readonly Duplicate[] }) {
  const more = records.length - SHOWN_RECORDS;
  const hasAllergies = ({ allergies }: Duplicate) => Number((allergies?.length ?? 0) > 0);
  const sorted = records.toSorted((a, b) => hasAllergies(b) - hasAllergies(a));
  return (
    <>
      {sorted.slice(0, SHOWN_RECORDS).map(each => (
        <Text key={each._id} size="sm" mb={6}>
          <b>{each.name || 'Unknown'}</b> · <IdentityLine of={each} after={whereNow(each)} />
          <br />
          <Allergies of={each} />
        </Text>
      ))}
      {more > 0 && (
        <Text size="sm" mb={6}>
          {more} more may be this person: ask for a date of birth or a number.
        </Text>
      )}
    </>
  );
}

export const NOT_LOOKED_UP =
  'Whether this person has an older record could not be looked up. Allergies and medicines may stand there.';

/** Nobody waits longer for what is only good to know. */
const LOOK_UP_MS = 5_000;

interface Asked {
  /** Servers look for one number at a time: each further one is asked for by itself. */
  queries: readonly DuplicateQuery[];
  /** The record that gets this name. */
  own?: string;
  /** What goes on where it is somebody else: "Save identity". */
  confirmLabel: string;
  /** What to do with an older record. */
  advice?: string;
  /** Of a baby an adult of the same name is nobody to ask about. */
  mayBe?: (record: Duplicate) => boolean;
}

/**
 * Asks before a person gets a second record, or a record the name of somebody who has one: allergies and medicines would
 * stand in two places. It asks only where somebody is found, and keeps nobody from going on.
 */
export async function isNobodyElse(asked: Asked): Promise<boolean> {
  const { queries, own, confirmLabel, advice, mayBe = () => true } = asked;
  const signal = AbortSignal.timeout(LOOK_UP_MS);
  const answers = await Promise.all(
    queries.map(query => patientService.findDuplicates(query, signal).catch(() => undefined)),
  );
  if (answers.includes(undefined)) Toast.warning(NOT_LOOKED_UP, 10_000);
  const found = new Map(answers.flatMap(each => each ?? []).map(each => [each._id, each]));
  // A family shares its telephone.
  const others = [...found.values()].filter(
    each => each._id !== own && each.matchType !== 'phone' && mayBe(each),
  );
  if (others.length === 0) return true;
  return askPerson({
    title: 'Is this the same person?',
    message: (
      <>
        <OtherRecords records={others} />
        <Text size="sm">
          {advice ?? 'The two records stay apart. Open the other one before you treat the patient.'}
        </Text>
      </>
    ),
    confirmLabel,
    cancelLabel: 'Go back',
  });
}
