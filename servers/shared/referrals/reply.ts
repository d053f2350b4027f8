/*
 * Keeps the reply to a referral under the referral's own id, so a referral has one current reply
 * with its former versions inside it. saveReply checks, builds and stores it; shownReply takes the
 * former versions out before it is shown.
 */
import { accountName } from '#servers/kit/accounts';
import { refuse } from '#servers/kit/answers';
import type { Call } from '#servers/kit/routes';
import type { Fields, Row } from '#servers/kit/table';
import type { Case } from './cases';

const TEXTS = [
  'findings',
  'finalDiagnosis',
  'finalDiagnosisIcd',
  'procedures',
  'treatment',
  'medicationChanges',
  'followUpPlan',
  'instructionsForReferrer',
  'reReferCriteria',
  'seenAt',
  'reviewDate',
];

export const repliesOf = (call: Call) => call.table<Row>('counter-referrals');

/** One reply a referral: written again, it takes the place of the former one, whose text stays in its history. */
export function saveReply(call: Call, row: Case, body: Fields = {}): Fields {
  // One of the three is enough; spaces alone count as empty.
  if (!['findings', 'finalDiagnosis', 'followUpPlan'].some(name => String(body[name] ?? '').trim()))
    refuse(422, 'Write the findings, the final diagnosis or the follow-up plan.');
  const { user } = call;
  const isSlip = row.channel === 'external';
  const former = repliesOf(call).get(row._id);
  // The former reply is added to `earlier` with its own history emptied, so the list stays flat:
  // the third version holds the first and the second.
  const reply = {
    ...Object.fromEntries(TEXTS.map(name => [name, body[name] ?? undefined])),
    returnForFollowUp: body.returnForFollowUp === true,
    authorName: accountName(user),
    source: isSlip ? 'manual_entry' : 'system',
    earlier: former ? [...((former.earlier as Fields[]) ?? []), { ...former, earlier: undefined }] : [],
  };
  const saved = former
    ? repliesOf(call).update(row._id, reply)
    : repliesOf(call).add({ _id: row._id, ...reply });
  return saved;
}

export const shownReply = (reply: Row | undefined): Fields | null => {
  if (!reply) return null;
  const { earlier: _, ...shown } = reply;
  return shown;
};
