import type { Call } from '../kit/routes';
import type { Row } from '../kit/table';
import type { BirthEntry } from '../sample/births';
import type { FollowUp } from './departmentPatients';
import { gestationOn, type Pregnancy } from './maternity';

const pregnanciesOf = (call: Call) => call.table<Pregnancy>('pregnancies');
const followUpsOf = (call: Call) => call.table<FollowUp>('enrolment-follow-ups');

export const ancVisitsExpected = (call: Call, { _id }: Pregnancy) => followUpsOf(call).by('pregnancyId', _id);

/** Nobody calls a woman for the antenatal visits of a pregnancy that is over. */
export function endPregnancy(call: Call, pregnancy: Pregnancy, changes: Partial<Pregnancy>): Pregnancy & Row {
  const closedAt = new Date().toISOString();
  for (const { _id, status } of ancVisitsExpected(call, pregnancy))
    if (status === 'due') followUpsOf(call).update(_id, { status: 'cancelled', endedWith: closedAt });
  return pregnanciesOf(call).update(pregnancy._id, { ...changes, inLabour: false, closedAt });
}

const bornAt = ({ dateOfBirth, dateOfDelivery }: BirthEntry) => String(dateOfBirth ?? dateOfDelivery ?? '');

const MODES = ['caesarean', 'vacuum', 'forceps', 'breech'];
/** The clinic tells fewer ways to be born than the register. */
const modeOf = ({ deliveryMode }: BirthEntry): string =>
  MODES.find(mode => String(deliveryMode).includes(mode)) ?? (deliveryMode ? 'vaginal' : '');

/** How a pregnancy ended, by the entries of its babies. */
function outcomeOf(entries: readonly BirthEntry[]): Partial<Pregnancy> {
  const [first] = entries.toSorted((a, b) => bornAt(a).localeCompare(bornAt(b)));
  const stillbirths = entries.filter(({ recordType }) => recordType === 'stillbirth').length;
  return {
    birthIds: entries.map(({ _id }) => _id),
    delivery: first && { deliveredAt: bornAt(first), mode: modeOf(first) },
    babies: entries.length - stillbirths,
    stillbirths,
  };
}

const entriesOf = (call: Call, { birthIds = [] }: Pregnancy) =>
  birthIds.flatMap(id => call.table<BirthEntry>('births').get(id) ?? []);

/** Twins may be born on two days. */
const ONE_DELIVERY = 3 * 86_400_000;
/** Before that it is no birth, and the entry tells of an earlier pregnancy. */
const LEAST_WEEKS = 20;

const LONGEST_WEEKS = 44;

/** Whether a birth was that of a pregnancy which the clinic had closed by hand before anybody registered it. */
const isClosedBefore = (pregnancy: Pregnancy, at: string): boolean => {
  const { status, birthIds = [], delivery, closedAt = '' } = pregnancy;
  const { weeks } = gestationOn(pregnancy, at.slice(0, 10));
  const isOfThen = weeks >= LEAST_WEEKS && weeks <= LONGEST_WEEKS && closedAt.slice(0, 10) >= at.slice(0, 10);
  return status === 'delivered' && birthIds.length === 0 && !delivery && isOfThen;
};

/** A registered birth ends the pregnancy of its mother, whoever looks after her; a twin is added to the first. */
export function followBirth(call: Call, entry: BirthEntry): void {
  const own = entry.motherId ? pregnanciesOf(call).by('patientId', entry.motherId) : [];
  const at = bornAt(entry);
  const ofTwin = own.find(
    ({ birthIds = [], delivery }) =>
      birthIds.length > 0 &&
      Math.abs(Date.parse(delivery?.deliveredAt ?? '') - Date.parse(at)) < ONE_DELIVERY,
  );
  if (ofTwin) {
    pregnanciesOf(call).update(ofTwin._id, outcomeOf([...entriesOf(call, ofTwin), entry]));
    return;
  }
  const running = own.find(
    each => each.status === 'active' && gestationOn(each, at.slice(0, 10)).weeks >= LEAST_WEEKS,
  );
  if (running) {
    endPregnancy(call, running, { status: 'delivered', ...outcomeOf([entry]) });
    return;
  }
  const closed = own.find(each => isClosedBefore(each, at));
  if (closed) pregnanciesOf(call).update(closed._id, outcomeOf([entry]));
}

/** An entry that is deleted, or corrected, has ended nothing: without any other the pregnancy goes on. */
export function takeBackBirth(call: Call, entryId: string): void {
  const pregnancy = pregnanciesOf(call)
    .all()
    .find(({ birthIds }) => birthIds?.includes(entryId));
  if (!pregnancy) return;
  const others = entriesOf(call, pregnancy).filter(({ _id }) => _id !== entryId);
  if (others.length > 0) {
    pregnanciesOf(call).update(pregnancy._id, outcomeOf(others));
    return;
  }
  pregnanciesOf(call).update(pregnancy._id, {
    birthIds: undefined,
    delivery: undefined,
    babies: undefined,
    stillbirths: undefined,
  });
  const isPregnantAgain = pregnanciesOf(call)
    .by('patientId', pregnancy.patientId)
    .some(({ status }) => status === 'active');
  // What the clinic has closed by itself stays closed.
  if (isPregnantAgain || pregnancy.closingNotes) return;
  for (const { _id, endedWith } of ancVisitsExpected(call, pregnancy))
    if (endedWith && endedWith === pregnancy.closedAt)
      followUpsOf(call).update(_id, { status: 'due', endedWith: undefined });
  pregnanciesOf(call).update(pregnancy._id, { status: 'active', closedAt: undefined });
}
