import { dangerousMeetings, takenBy } from '../ehr/pharmacy/prescribing';
import type { Call } from '../kit/routes';
import type { Fields, Row } from '../kit/table';
import { overriddenBy } from './medicines';

/** Why two medicines that must not meet are given all the same. */
interface Answer {
  reason: string;
  byName: string;
  at: string;
}

export interface InteractionAtDose {
  message: string;
  /** The medicines that meet, as they are given: in another dose it is another question. */
  medicines: string[];
  answer?: Answer;
}

const asGiven = ({ _id, medicationName, dosage, dosageUnit, frequency }: Fields): string =>
  [_id ?? medicationName, dosage, dosageUnit, frequency].join(' ');

/** Whoever ordered the last of them has said it, or a nurse at an earlier dose of one of them. */
function answerTo(call: Call, orders: readonly Fields[], medicines: readonly string[]): Answer | undefined {
  const orderedAt = ({ createdAt }: Fields) => String(createdAt ?? '');
  const newest = orders.map(orderedAt).sort().at(-1);
  // A clinic orders a whole regimen at one moment, and one of its medicines has the reason.
  const answered = orders.find(each => orderedAt(each) === newest && each.interactionOverrideReason);
  if (answered)
    return {
      reason: String(answered.interactionOverrideReason),
      byName: overriddenBy(answered),
      at: String(answered.prescribedAt ?? answered.createdAt),
    };
  const isAnswered = ({ givenBeside }: Row) =>
    Array.isArray(givenBeside) && medicines.every(each => givenBeside.includes(each));
  const dose = orders
    .flatMap(({ _id }) =>
      _id ? call.table('ehr:medication-administrations').by('medicationOrderId', String(_id)) : [],
    )
    .filter(isAnswered)
    .sort((a, b) => String(a.actualTime).localeCompare(String(b.actualTime)))
    .at(-1);
  return (
    dose && {
      reason: String(dose.interactionOverrideReason),
      byName: String(dose.recordedByName),
      at: String(dose.actualTime),
    }
  );
}

/** What a medicine must not meet and meets, asked about until one person has said why: a question at each dose is soon read by nobody. */
export const interactionsAtDose = (
  call: Call,
  order: Row,
  taken = takenBy(call, order.patientId),
): InteractionAtDose[] =>
  dangerousMeetings(call, order, taken).map(({ message, orders }) => {
    const medicines = orders.map(asGiven);
    const answer = answerTo(call, orders, medicines);
    return answer ? { message, medicines, answer } : { message, medicines };
  });
