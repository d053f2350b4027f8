import { asText, type Fields, inside } from '#core/kit/answers';
import {
  correctRefusedWrite,
  getRefusedWrites,
  isOwnRefusal,
  type RefusedWrite,
  retryRefusedWrites,
} from '#core/offline/refusedWrites';

/** The cot or the bay of a registration. Somebody who got it meanwhile must keep nobody out of the register. */
export interface GivenPlace {
  collection: 'births' | 'deaths';
  isTaken: (registration: Fields, refusal: string) => boolean;
  /** What changes where the registration goes without it. */
  without: (registration: Fields) => Fields;
}

const isPlaceTaken = ({ isTaken }: GivenPlace, { data, message }: RefusedWrite) =>
  isTaken(inside(data), message);

/** Answers whether it was this window that did it. */
async function sendWithout({ without }: GivenPlace, write: RefusedWrite): Promise<boolean> {
  const id = await correctRefusedWrite(write, without(inside(write.data)));
  await retryRefusedWrites([id]);
  return id !== write.id;
}

/** Sends a registration that was refused once more; true where it goes without its place, which somebody else has by now. */
export async function sendAgain(place: GivenPlace, raw: Fields): Promise<boolean> {
  const id = asText(raw._write);
  const write = getRefusedWrites().find(each => each.id === id);
  if (write && isPlaceTaken(place, write)) {
    await sendWithout(place, write);
    return true;
  }
  await retryRefusedWrites([id]);
  return false;
}

/** All that only a taken place keeps back, so that nobody has to press for it. Answers what this window has sent. */
export async function sendWithoutTakenPlaces(place: GivenPlace): Promise<RefusedWrite[]> {
  const sent: RefusedWrite[] = [];
  for (const write of getRefusedWrites())
    if (
      write.collection === place.collection &&
      write.operation === 'create' &&
      isOwnRefusal(write) &&
      isPlaceTaken(place, write) &&
      (await sendWithout(place, write))
    )
      sent.push(write);
  return sent;
}
