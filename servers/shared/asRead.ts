import { type Call, named } from '../kit/routes';
import type { Fields, Row } from '../kit/table';
import type { Department } from '../sample/places';
import { readsSexualHealth } from './carers';
import { accessIn } from './departmentAccess';
import { isOfSexualHealth, tellsOfSexualHealth } from './referrals/scope';
import { permissionsOf } from './rights';

/** Fields of a patient that name one illness after the other, as one text or as a list. */
const LISTS = ['chronicConditions', 'acuteConditions'];

export const namesIn = (list: unknown): string[] =>
  (Array.isArray(list) ? list : String(list ?? '').split(','))
    .map(name => String(name).trim())
    .filter(Boolean);
const isHidden = (name: string) => isOfSexualHealth({ diagnosis: name });
const likeBefore = (list: unknown, names: string[]) => (Array.isArray(list) ? names : names.join(', '));

/**
 * A patient's illnesses go along with beds, visits, forms and whatever else shows the patient, so it is decided where answers
 * leave the server: who doesn't treat people reads there of no HIV and no other sexually transmitted infection.
 */
export const illnessesAsRead = (call: Call) =>
  !call.isSignedIn || readsSexualHealth(call)
    ? undefined
    : (name: string, value: unknown): unknown =>
        LISTS.includes(name) && value
          ? likeBefore(
              value,
              namesIn(value).filter(each => !isHidden(each)),
            )
          : value;

/** The same where an answer calls a patient's illnesses otherwise. */
export const readableIllnesses = (call: Call, list: string): unknown =>
  illnessesAsRead(call)?.('chronicConditions', list) ?? list;

/** Whoever saves a list as they read it takes nothing off it that they could not read. */
export function withHiddenIllnesses(call: Call, before: Fields, changes: Fields): Fields {
  if (readsSexualHealth(call)) return changes;
  const lists = LISTS.filter(list => list in changes).map(list => {
    const hidden = namesIn(before[list]).filter(isHidden);
    return [list, likeBefore(changes[list], [...new Set([...namesIn(changes[list]), ...hidden])])];
  });
  return { ...changes, ...Object.fromEntries(lists) };
}

/** Of an order for a medicine what doesn't tell which one it is. */
const ORDERED =
  'id kind orderType status patientId encounterId facilityId doctorId doctorName createdAt prescribedAt startDate endDate duration durationUnit frequency isDispensed dispensedAt administeredAt'.split(
    ' ',
  );

/** Its members compare what the clinic ordered with what the pharmacy has. */
const isOfArtClinic = (call: Call): boolean =>
  call
    .table<Department>('ehr:departments')
    .by('specialtyModule', 'hiv_care')
    .some(each => each.facilityId === call.facilityId && accessIn(call, each).tabs.specialty !== 'none');

const HANDLES = ['medication:dispense', 'order:create'];

/** A medicine against HIV tells as much as a diagnosis: who neither treats nor dispenses reads that there is one. */
export function medicinesAsRead(call: Call, orders: readonly Row[]): Row[] {
  if (
    readsSexualHealth(call) ||
    permissionsOf(call, call.user).some(({ id }) => HANDLES.includes(id)) ||
    isOfArtClinic(call)
  )
    return [...orders];
  const unnamed = (order: Row): Row => ({
    ...named(order, ORDERED),
    _id: order._id,
    medicationName: 'Confidential medicine',
  });
  return orders.map(order => (tellsOfSexualHealth(order) ? unnamed(order) : order));
}
