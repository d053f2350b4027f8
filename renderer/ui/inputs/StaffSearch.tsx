import { getUserDisplayName, type NamedPerson } from '#core/display/names';
import { apiClient } from '#core/http/apiClient';
import { asText, firstOf, idOf, listOf } from '#core/kit/answers';
import { getFacilityScope } from '#core/session/requestScope';
import { PersonCell } from '#ui/people/PersonCell';
import { RecordSearch, type RecordSearchProps } from './RecordSearch';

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

/** Asks the server for staff of this facility by name. */
export const searchStaff = async (
  search: string,
  role?: string,
  signal?: AbortSignal,
): Promise<FoundStaff[]> => {
  const query = { ...getFacilityScope(), search, role, limit: 10 };
  // The device's copies can't answer a search: without the server it fails instead of finding nobody.
  return listOf(await apiClient.get('/staff/all-staff', query, { noOffline: true, signal }), 'staff');
};

const nameOf = (person: FoundStaff) => getUserDisplayName(person, 'Unknown');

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
