import { asText, type Fields, firstOf, idOf, isRecord } from '#core/kit/answers';
import { getFacilityId, getLaboratoryId } from './facilityContext';
import { getSessionScope, type SessionScope } from './sessionKeys';
import { hasOwnSession } from './sessionUser';

/** Query parameters that keep a read to its own facility, laboratory or both. */
export interface RequestScope {
  facilityId?: string;
  laboratoryId?: string;
}

/** Their people sign in to a server of their own, to which alone the stored session speaks. */
const OTHER_SERVERS: readonly SessionScope[] = ['laboratory', 'surveillance'];

/**
 * Whether the people of this page are signed in to the health records; where they are not, that server is asked
 * nothing. Such a page may still open a session there by itself.
 */
export const hasHealthRecordSession = (): boolean =>
  !OTHER_SERVERS.includes(getSessionScope()) || hasOwnSession();

export function getFacilityScope(options: RequestScope = {}): { facilityId: string } | undefined {
  const facilityId = getFacilityId() || options.facilityId;
  return facilityId ? { facilityId } : undefined;
}

export function getLaboratoryScope(options: RequestScope = {}): { laboratoryId: string } | undefined {
  const laboratoryId = getLaboratoryId() || options.laboratoryId;
  return laboratoryId ? { laboratoryId } : undefined;
}

export function getLabAndFacilityScope(options: RequestScope = {}): RequestScope | undefined {
  const scope = { ...getFacilityScope(options), ...getLaboratoryScope(options) };
  return Object.keys(scope).length > 0 ? scope : undefined;
}

/** The answer to a read without a scope: the server is not asked, since it would answer for everybody. */
export async function scopeRefusedResult<T>(
  address: string,
  emptyValue: T,
  missing: keyof RequestScope = 'laboratoryId',
): Promise<{ data: T; _scopeRefused: true }> {
  console.warn(`Not asked without ${missing}: ${address.split('?')[0]}`);
  return { data: emptyValue, _scopeRefused: true };
}

/** The records of one facility (or of the laboratory with that identifier), and those that name none. */
export function filterByFacility<T extends object>(list: unknown, facilityId?: string): T[] {
  if (!Array.isArray(list)) return [];
  if (!facilityId) return list;
  return list.filter((record: Fields) => {
    const own = asText(firstOf(record.facilityId, idOf(record.facility)));
    return !own || own === facilityId || laboratoryOf(record) === facilityId;
  });
}

const laboratoryOf = ({ laboratoryId, laboratory }: Fields) =>
  asText(firstOf(laboratoryId, isRecord(laboratory) ? idOf(laboratory) : undefined));

const HOLDERS = [
  'order',
  'pharmacyOrder',
  'prescription',
  'medicationOrder',
  'patient',
  'encounter',
  'visit',
];
const ID_FIELDS = ['facilityId', 'hospitalId', 'clinicId', 'pharmacyId', 'laboratoryId'];

/** Every facility that a record or one of its nested records names. */
function facilityIdsOf(record: Fields): string[] {
  const holders = [record, ...HOLDERS.map(name => record[name])].filter(isRecord);
  return holders
    .flatMap(holder => [
      ...ID_FIELDS.map(field => idOf(holder[field])),
      idOf(firstOf(holder.facility, holder.pharmacy, holder.laboratory)),
    ])
    .filter(Boolean);
}

/** The records that belong to one of these facilities, and those that name none. */
export function filterByFacilityIds<T extends object>(list: unknown, facilityIds: readonly unknown[]): T[] {
  if (!Array.isArray(list)) return [];
  const wanted = new Set(facilityIds.map(idOf).filter(Boolean));
  if (wanted.size === 0) return list;
  return list.filter((record: Fields) => {
    const ids = facilityIdsOf(record);
    return ids.length === 0 || ids.some(id => wanted.has(id));
  });
}
