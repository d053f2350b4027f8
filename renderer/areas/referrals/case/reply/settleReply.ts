import { asText } from '#core/kit/answers';
import { settleMeanwhile } from '#ui/dialogs/meanwhile';
import type { RecordPart } from '#ui/dialogs/meanwhileRules';
import type { CounterReferral } from '../../services/referral';
import { referralsService } from '../../services/referralsService';
import { COUNTER_REFERRAL_FIELDS } from '../../shared/counterReferralRules';

const PARTS: readonly RecordPart<CounterReferral>[] = [
  { label: 'Date seen', fields: ['seenAt'] },
  { label: 'Review date', fields: ['reviewDate'] },
  ...COUNTER_REFERRAL_FIELDS.map(({ key, label }) => ({ label, fields: [key] })),
];

/** What people write, without what the server notes beside it. */
const written = (reply: CounterReferral | undefined): CounterReferral =>
  Object.fromEntries(PARTS.flatMap(({ fields }) => fields.map(name => [name, asText(reply?.[name])])));

export interface ReplyDraft {
  form: CounterReferral;
  /** What the server had when somebody began with it. */
  saved?: CounterReferral;
}

/** A referral has one reply: what a colleague has written since is chosen part by part, not replaced. */
export async function settleReply(referralId: string, { form, saved }: ReplyDraft): Promise<ReplyDraft> {
  const { chosen, before } = await settleMeanwhile(written(saved), written(form), {
    read: async () => written(await referralsService.getCounterReferral(referralId)),
    parts: PARTS,
  });
  return { form: { ...form, ...chosen }, saved: before };
}
