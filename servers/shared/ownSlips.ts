import { refuse } from '../kit/answers';
import type { Call } from '../kit/routes';

const HOUR = 3_600_000;

interface Recorded {
  readonly _id: string;
  readonly recordedBy?: unknown;
  readonly createdAt?: unknown;
}

/** So long it may be a slip of the finger; after that others have treated by it. */
const isRecent = ({ createdAt }: Recorded) => Date.now() - Date.parse(String(createdAt)) <= HOUR;

export const isOwnSlip = ({ user }: Call, reading: Recorded): boolean =>
  reading.recordedBy === user._id && isRecent(reading);

/** Whoever recorded a reading puts right what they mistyped, in every unit alike, and says why. Answers the reason. */
export function needOwnSlip(call: Call, reading: Recorded): string {
  if (reading.recordedBy !== call.user._id) refuse(403, 'Only who recorded a reading can correct it');
  if (!isRecent(reading)) refuse(422, 'A reading can be corrected for 60 minutes after recording it');
  const reason = String(call.body.reason ?? '').trim();
  return reason.length < 3 ? refuse(400, 'A reason is needed') : reason;
}
