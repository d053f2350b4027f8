import type { Call } from '../kit/routes';
import type { Row } from '../kit/table';
import type { Department } from '../sample/places';
import { formsTable } from './ownForms';

export interface WindDownForm {
  customFormId: string;
  action?: string;
  toDepartmentId?: string;
  decidedByName?: string;
}

/** A department that was closed while forms were placed in it. */
export interface WindDown {
  departmentId: string;
  departmentName: string;
  why: 'deleted' | 'disabled';
  forms: readonly WindDownForm[];
  facilityId: string;
}

export const windDowns = (call: Call) => call.table<WindDown>('ehr:custom-form-wind-downs');

/**
 * Suspends what forms do in a department that is closed, until somebody has decided what becomes of them. Call it with
 * each deletion and each switching off.
 */
export function suspendFormsOf(
  call: Call,
  { _id, name }: Pick<Department, '_id' | 'name'>,
  why: WindDown['why'],
): void {
  const waiting = windDowns(call).by('departmentId', _id).find(isOpen);
  if (waiting) {
    windDowns(call).update(waiting._id, { why });
    return;
  }
  const placed = formsTable(call)
    .by('facilityId', call.facilityId)
    .filter(
      ({ status, placements }) =>
        status === 'active' && placements.some(({ departmentIds = [] }) => departmentIds.includes(_id)),
    );
  if (placed.length === 0) return;
  const suspendedReason = `${name} ${why === 'deleted' ? 'was deleted' : 'is switched off'}`;
  for (const form of placed)
    formsTable(call).update(form._id, {
      placements: form.placements.map(place =>
        // Where other departments use it too, it goes on.
        place.departmentIds?.length === 1 && place.departmentIds[0] === _id
          ? { ...place, suspendedReason }
          : place,
      ),
    });
  windDowns(call).add({
    departmentId: _id,
    departmentName: name,
    why,
    forms: placed.map(form => ({ customFormId: form._id })),
    facilityId: call.facilityId,
  });
}

/** The department is open again: its forms go on, and nobody has to decide any more. */
export function resumeFormsOf(call: Call, { _id }: Pick<Department, '_id'>): void {
  for (const { _id: id, forms } of windDowns(call).by('departmentId', _id)) {
    for (const { customFormId, action } of forms) {
      const form = !action && formsTable(call).get(customFormId);
      if (!form) continue;
      formsTable(call).update(form._id, {
        placements: form.placements.map(({ suspendedReason, ...place }) =>
          place.departmentIds?.includes(_id) ? place : { ...place, suspendedReason },
        ),
      });
    }
    windDowns(call).update(id, {
      forms: forms.map(form => (form.action ? form : { ...form, action: 'resolved_elsewhere' })),
    });
  }
}

export const isOpen = ({ forms }: WindDown & Row): boolean => forms.some(({ action }) => !action);
