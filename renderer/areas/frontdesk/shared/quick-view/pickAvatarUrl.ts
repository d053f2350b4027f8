import { PLACEHOLDER_AVATAR } from '#areas/patients/shared/lastAddedPatient';
import { asText, type Fields, isRecord } from '#core/kit/answers';

const photoIn = ({ profilePhoto, avatar, profilePicture, photo }: Fields): string | undefined =>
  [profilePhoto, avatar, profilePicture, photo].map(asText).find(each => each && each !== PLACEHOLDER_AVATAR);

/** The photo that a record of a person holds, itself or in the person that it wraps. */
export function pickAvatarUrl(record: unknown): string | undefined {
  if (!isRecord(record)) return undefined;
  const { patient, user, userInfo, userData } = record;
  const person = [patient, user, userInfo, userData].find(Boolean);
  return photoIn(record) ?? (isRecord(person) ? photoIn(person) : undefined);
}
