import { localCache } from '#core/cache/localCache';
import { getUserDisplayName, type NamedPerson } from '#core/display/names';
import { isOfflineError } from '#core/http/ApiError';
import { asText, type Fields, firstOf, idOf } from '#core/kit/answers';
import { normalizeRoleName } from '#core/kit/roles';
import { holdsTyped } from '#core/kit/searchText';
import { PersonCell } from '#ui/people/PersonCell';
import { RecordSearch, type RecordSearchProps } from './RecordSearch';
import { searchStaffDirectory } from './staffDirectory';

export interface FoundStaff extends NamedPerson {
  _id?: string;
  id?: string;
  /** The person's user account; missing where there is none. */
  userId?: unknown;
  role?: unknown;
  department?: unknown;
}

type StaffSearchProps = Partial<Omit<RecordSearchProps<FoundStaff>, 'value' | 'onChange'>> &
  Pick<RecordSearchProps<FoundStaff>, 'value' | 'onChange'> & {
    /** Offers only people with this role, such as "Doctor". */
    staffRole?: string;
  };

const nameOf = (person: FoundStaff) => getUserDisplayName(person, 'Unknown');

const COPY = 'known-staff';
const MOST = 200;
const KEPT = ['_id', 'id', 'userId', 'name', 'fullName', 'firstName', 'lastName', 'role', 'department'];

const knownStaff = (): FoundStaff[] => localCache.getCachedResponse<FoundStaff[]>(COPY) ?? [];

function rememberStaff(found: readonly Fields[]): void {
  const people = found.map(person =>
    Object.fromEntries(KEPT.filter(field => person[field]).map(field => [field, person[field]])),
  );
  const ids = new Set(people.map(idOf));
  if (people.length > 0)
    localCache.cacheResponseLater(
      COPY,
      [...people, ...knownStaff().filter(person => !ids.has(idOf(person)))].slice(0, MOST),
    );
}

/**
 * Asks the server for staff of this facility by name. Without it, whoever was found on this device lately can still
 * be chosen; where there is none it fails instead of finding nobody.
 */
export const searchStaff = async (
  search: string,
  role?: string,
  signal?: AbortSignal,
): Promise<FoundStaff[]> => {
  try {
    const found = await searchStaffDirectory(search, signal, role);
    rememberStaff(found);
    return found;
  } catch (error) {
    if (!isOfflineError(error)) throw error;
    const known = knownStaff().filter(
      person =>
        holdsTyped(nameOf(person), search) &&
        (!role || normalizeRoleName(person.role) === normalizeRoleName(role)),
    );
    if (known.length === 0) throw error;
    return known.slice(0, 10);
  }
};

/** Chooses a member of staff of this facility. */
export function StaffSearch({ staffRole, ...props }: StaffSearchProps) {
  return (
    <RecordSearch
      what="staff"
      placeholder="Search staff by name"
      search={(text, signal) => searchStaff(text, staffRole, signal)}
      itemKey={person => idOf(person) || idOf(person.userId)}
      itemName={nameOf}
      drawItem={person => (
        <PersonCell name={nameOf(person)} detail={asText(firstOf(person.role, person.department))} />
      )}
      {...props}
    />
  );
}
