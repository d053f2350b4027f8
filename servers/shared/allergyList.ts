import { listedAllergies, withoutNoneKnown } from '#core/clinical/allergyState';
import type { Call } from '../kit/routes';

const same = (a: unknown, b: unknown) =>
  Boolean(a) && String(a).trim().toLowerCase() === String(b).trim().toLowerCase();

/**
 * The list that was sent holds names alone: an entry whose name stays keeps its reaction and severity, one that
 * went is ended, and a new name gets an entry that tells who asked and when.
 */
export function keepAllergies(call: Call, patientId: string, listed: unknown): string[] {
  // "None known" may have waited on a device while a colleague found one.
  const names = withoutNoneKnown(listedAllergies(listed));
  const table = call.table('ehr:allergies');
  const active = table.by('patientId', patientId).filter(each => each.status === 'active');
  const by = `${call.user.firstName} ${call.user.lastName}`;
  const now = new Date().toISOString();
  for (const entry of active)
    if (!names.some(name => same(name, entry.allergen)))
      table.update(entry._id, { status: 'ended', clinicalStatus: 'inactive', endedAt: now, endedByName: by });
  for (const name of names)
    if (!active.some(entry => same(name, entry.allergen)))
      table.add({
        patientId,
        allergen: name,
        name,
        status: 'active',
        recordedDate: now,
        recordedByName: by,
        facilityId: call.facilityId,
      });
  return names;
}
