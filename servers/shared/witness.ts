import { PHARMACY_CODES } from '#areas/pharmacy/services/pharmacyCodes';
import { type AccountRow, accountName, isMember, passwordAccount } from '../kit/accounts';
import { refuse } from '../kit/answers';
import type { Call } from '../kit/routes';

interface Witnessed {
  witnessId: string;
  /** Who asked for it: nobody else can use it. */
  userId: string;
  expiresAt: number;
}

const MINUTES = 10;
const tokens = (call: Call) => call.table<Witnessed>('ehr:_witnesses');

/** A second person signs in for one write of the first. */
export function verifyWitness(call: Call) {
  const { email, password } = call.body;
  const witness =
    passwordAccount(call.world, 'ehr', email, password) ?? refuse(403, 'Those credentials were not accepted');
  if (witness._id === call.user._id)
    refuse(400, 'A different user must witness this action', { code: PHARMACY_CODES.witnessIsUser });
  if (!isMember(witness, call.facilityId)) refuse(403, 'This person does not work here');
  const { _id } = tokens(call).add({
    witnessId: witness._id,
    userId: call.user._id,
    expiresAt: Date.now() + MINUTES * 60_000,
  });
  return {
    witnessToken: _id,
    witnessUserId: witness._id,
    witnessName: accountName(witness),
  };
}

/** Whoever witnessed this write; a token serves one. A write that needs two people carries a second token. */
export function takeWitness(call: Call, given = call.body.witnessToken): AccountRow {
  const token = tokens(call).get(given);
  if (!token || token.userId !== call.user._id || token.expiresAt < Date.now())
    refuse(422, 'A witness is required', { code: PHARMACY_CODES.witnessNeeded });
  tokens(call).remove(token._id);
  return call.table<AccountRow>('ehr:accounts').need(token.witnessId);
}
