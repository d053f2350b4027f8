import type { Ward } from '#areas/inpatient/services/bedManagementService';
import { asText, idOf } from '#core/kit/answers';
import { isSameName } from '#core/kit/searchText';
import { inCapitals } from '#core/kit/words';
import type { Department } from '../../services/department';

export const isActiveWard = ({ isActive, status }: Ward): boolean =>
  isActive !== false && asText(status).toLowerCase() !== 'inactive';

/** "ICU", "High Dependency" */
export function wardTypeLabel(type: unknown): string {
  return inCapitals(asText(type).toLowerCase() || 'general');
}

/**
 * Which departments a ward serves, by identifier. Some servers send only their names: undefined where one of these
 * is unknown, or belongs to two departments, since the wrong one would lose its ward.
 */
export function departmentsOfWard(ward: Ward, all: readonly Department[]): string[] | undefined {
  const ids = Array.isArray(ward.departmentIds) ? ward.departmentIds.map(idOf).filter(Boolean) : [];
  if (ids.length > 0) return ids;
  const served = Array.isArray(ward.departments) ? ward.departments : [];
  const found = served.map(each => {
    const id = idOf(each);
    if (all.some(({ _id }) => _id === id)) return id;
    const name = typeof each === 'string' ? each : asText((each as { name?: unknown } | null)?.name);
    const same = all.filter(department => isSameName(department.name, name));
    return same.length === 1 ? same[0]!._id : undefined;
  });
  return found.every(id => id !== undefined) ? found : undefined;
}

/** Whether a ward serves a department; by name where nothing else is known. */
export function isLinked(ward: Ward, department: Department, all: readonly Department[]): boolean {
  const ids = departmentsOfWard(ward, all);
  if (ids) return ids.includes(department._id);
  const names = Array.isArray(ward.departments) ? ward.departments.map(asText) : [];
  return names.some(name => isSameName(name, department.name));
}

/** What the ward serves after a change; a text where it can't be made here. */
export function changedLinks(
  ward: Ward,
  { department, all, link }: { department: Department; all: readonly Department[]; link: boolean },
): string[] | string {
  const before = departmentsOfWard(ward, all);
  if (!before)
    return link
      ? `${ward.name}'s departments couldn't be read here — link it from Beds & Wards → Edit Ward.`
      : `${ward.name}'s departments couldn't be read here — change them from Beds & Wards → Edit Ward.`;
  if (link) return [...new Set([...before, department._id])];
  const after = before.filter(id => id !== department._id);
  return after.length > 0
    ? after
    : `${ward.name} has no other department. A ward needs at least one — link it elsewhere first.`;
}
