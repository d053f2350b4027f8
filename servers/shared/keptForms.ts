import type { Call } from '../kit/routes';
import type { Row } from '../kit/table';
import type { Encounter } from '../sample/encounters';
import type { OwnForm } from '../sample/formsOwn';
import type { Department } from '../sample/places';
import type { Entry } from './requiredForms';

/** Somebody may read for a while what a department keeps to itself. */
export interface Grant extends Row {
  userId: string;
  patientId: string;
  departmentId: string;
  until: string;
}

/** The department that keeps an entry to itself, where it was filled: such a form may have a place in several. */
export function keeperOf(call: Call, { formCode, placementId, departmentId, encounterId }: Entry) {
  const form = call.table<OwnForm>('ehr:custom-forms').first('formCode', formCode);
  if (!form?.restrictedToDepartment) return undefined;
  const where = departmentId ?? call.table<Encounter>('ehr:encounters').get(encounterId)?.departmentId;
  const places = form.placements.filter(({ departmentIds }) => departmentIds?.length === 1);
  const place =
    places.find(({ departmentIds }) => departmentIds?.[0] === where) ??
    places.find(each => placementId && each.placementId === placementId);
  return place?.departmentIds?.[0] ?? form.restrictedToDepartment;
}

/** Filled in a clinic that keeps its patients to itself: devices keep no copy of what is marked so. */
export const markedEntry = <Shown extends object>(call: Call, { departmentId }: Entry, shown: Shown) =>
  call.table<Department>('ehr:departments').get(departmentId)?.confidential
    ? { ...shown, confidential: true }
    : shown;

export function mayRead(call: Call, entry: Entry): boolean {
  const keeper = keeperOf(call, entry);
  if (!keeper || entry.submittedById === call.user._id) return true;
  return (
    call.user.departmentId === keeper ||
    call
      .table<Grant>('ehr:custom-form-grants')
      .by('userId', call.user._id)
      .some(
        grant =>
          grant.patientId === entry.patientId &&
          grant.departmentId === keeper &&
          grant.until > new Date().toISOString(),
      )
  );
}
