/*
 * Asks who examines and under which licence, who assists and which laboratory is named, with
 * suggestions from the services. The answers live in the form and change through onChange; only
 * the search text, the state of a change of examiner and the list of laboratories are kept here.
 * ExaminerField and LicenceField work on the same two values: the first fills, clears and restores
 * them, the second locks the number while it is the registered one of the assigned doctor. Both
 * find a doctor by searching for names and then comparing the account id.
 */
import { Button, Group, TextInput } from '@mantine/core';
import { useEffect, useRef, useState } from 'react';
import { doctorsService } from '#areas/doctor/services/doctorsService';
import { facilitySettingsService } from '#areas/facility/services/facilitySettingsService';
import type { StaffMember } from '#areas/staff/services/staffMember';
import { staffService } from '#areas/staff/services/staffService';
import { withDoctorTitle, withoutDoctorTitle } from '#core/display/names';
import { asText, type Fields } from '#core/kit/answers';
import { holdsTyped } from '#core/kit/searchText';
import { getCurrentUser } from '#core/session/sessionStore';
import { useLoaded } from '#ui/data/useLoaded';
import { SuggestInput } from '#ui/inputs/SuggestInput';
import { Entries, type ExamFieldProps, ExamTextField } from './ExamFields';
import { getAtPath } from './examinationForm';

export interface AssignedDoctor {
  id: string;
  name: string;
}

/**
 * An empty search is left out of the query instead of being sent as an empty string. Entries
 * without an _id are dropped because the suggestion list uses it as its key.
 */
const findDoctors = (search: string): Promise<StaffMember[]> =>
  doctorsService
    .getAll({ ...(search && { search }), limit: 20, _noMerge: true })
    .then(found => found.filter(({ _id }) => _id));

export const formatDoctorName = ({ firstName, lastName, name }: Partial<StaffMember>): string => {
  // First and last name are used only as a pair; if either is missing, the single name field
  // stands in.
  return withDoctorTitle(firstName && lastName ? `${firstName} ${lastName}` : name);
};

/**
 * Title and case do not matter. An empty first argument matches nobody, so two missing names are
 * not taken for the same person.
 */
const isSamePerson = (one: string, other: string) =>
  one !== '' && withoutDoctorTitle(one).toLowerCase() === withoutDoctorTitle(other).toLowerCase();

/** The doctor of an account, found by one name after the other. */
async function findDoctorForUser(userId: string, names: readonly string[]): Promise<StaffMember | undefined> {
  // Spaces are trimmed, and repeated names and those of one letter or none are dropped, so each
  // remaining name costs one request at most.
  const terms = [...new Set(names.map(name => name.trim()))].filter(name => name.length > 1);
  for (const term of terms) {
    // A name only narrows the search; the account id decides, so a namesake is not taken. The next
    // name is asked for only when this one did not lead to the doctor.
    const doctor = (await findDoctors(term)).find(each => each.userId === userId);
    if (doctor) return doctor;
  }
  return undefined;
}

interface ExaminerFieldsProps {
  data: Fields;
  onChange: (path: string, value: unknown) => void;
  readOnly: boolean;
  assignedDoctor?: AssignedDoctor;
}

/** Who examines, and the licence; of the doctor who has the case both are known. */
export function ExaminerField({ data, onChange, readOnly, assignedDoctor }: ExaminerFieldsProps) {
  const [isChanging, setChanging] = useState(false);
  const [typed, setTyped] = useState('');
  const [former, setFormer] = useState({ name: '', licence: '' });
  const examiner = asText(data.examinerName);
  // The lookup below ends some time after it began. Through this ref it sees the data and the
  // onChange of the latest drawing, not those from when it started, and so notices what was typed
  // meanwhile.
  const latest = useRef({ data, onChange });
  useEffect(() => {
    latest.current = { data, onChange };
  });
  const { id = '', name = '' } = assignedDoctor ?? {};
  useEffect(() => {
    // Fills empty fields only. With an assigned doctor the name is set at once and the licence
    // follows from the lookup; without one, the signed-in user is looked up, but only if both
    // fields are empty.
    if (readOnly) return;
    let isWanted = true;
    const user = getCurrentUser();
    const own = [asText(user?.lastName), asText(user?.firstName)];
    const isEmpty = (field: string) => !asText(latest.current.data[field]);
    const fill = (field: string, value: string) =>
      value && isEmpty(field) && latest.current.onChange(field, value);
    const userId = id || asText(user?.id) || asText(user?._id);
    // A name that somebody has entered is never replaced.
    if (name) fill('examinerName', name);
    else if (!isEmpty('examinerName') || !isEmpty('examinerLicense')) return;
    // The last word is tried first, then the first one: "Anna Maria Berg" gives "Berg", then
    // "Anna". Without a name the result is one empty string, which the lookup drops.
    const words = withoutDoctorTitle(name).split(/\s+/);
    void findDoctorForUser(userId, [words.at(-1) ?? '', words[0] ?? '', ...own])
      .then(doctor => {
        // An answer that arrives after the field is gone, or after the case has got another
        // doctor, is ignored.
        if (!isWanted || !doctor) return;
        const found = formatDoctorName(doctor);
        if (!name) fill('examinerName', found);
        // Somebody else may be the examiner: this number must not stand beside their name.
        const present = asText(latest.current.data.examinerName) || (name ? '' : found);
        // The name filled in just above may not have reached the ref yet, which is why the found
        // name stands in for an empty one when no doctor is assigned.
        if (isSamePerson(present, name) || isSamePerson(present, found))
          fill('examinerLicense', doctor.licenseNumber);
      })
      // The doctor can type both.
      .catch(() => {});
    return () => {
      isWanted = false;
    };
  }, [readOnly, id, name]);

  const pick = (doctor: StaffMember) => {
    // Both values are replaced together, and the doctor's number overwrites one that was typed by
    // hand.
    onChange('examinerName', formatDoctorName(doctor));
    // The number of somebody else must not stand beside this name.
    onChange('examinerLicense', doctor.licenseNumber);
    setChanging(false);
  };
  // Whoever had the case before may have begun: the report names who has examined.
  const isOther = Boolean(name && examiner) && !isSamePerson(name, examiner);
  // With an assigned doctor the name is locked until "Change" is pressed; without one the search
  // input is there from the start.
  if (readOnly || (assignedDoctor && !isChanging))
    return (
      <Group gap={6} wrap="nowrap" align="end">
        <TextInput
          flex={1}
          label="Examiner"
          readOnly
          title={assignedDoctor && !isOther ? 'The doctor assigned to this case' : undefined}
          description={
            isOther && !readOnly
              ? `The case is with ${assignedDoctor?.name} now. Change the examiner if they examine.`
              : undefined
          }
          value={examiner || assignedDoctor?.name || ''}
        />
        {!readOnly && (
          <Button
            variant="default"
            onClick={() => {
              setTyped('');
              // Kept before the first keystroke, because typing goes straight into the form and
              // "Cancel" has to put both values back.
              setFormer({ name: examiner, licence: asText(data.examinerLicense) });
              setChanging(true);
            }}
          >
            Change
          </Button>
        )}
      </Group>
    );
  return (
    <Group gap={6} wrap="nowrap" align="end">
      <div style={{ flex: 1 }}>
        <SuggestInput
          label="Examiner"
          autoFocus={isChanging}
          placeholder="Search doctor or type a name"
          value={isChanging ? typed : examiner}
          onChange={text => {
            setTyped(text);
            onChange('examinerName', text);
            // The old number goes with the first change of the name. One entered since then
            // differs from it and stays: after "MB-1" was cleared, a typed "MB-2" survives further
            // typing in the name.
            if (isChanging && asText(data.examinerLicense) === former.licence)
              onChange('examinerLicense', '');
          }}
          onPick={pick}
          search={findDoctors}
          itemKey={doctor => doctor._id}
          itemName={formatDoctorName}
          itemSub={doctor => doctor.specialization}
        />
      </div>
      {isChanging && (
        <Button
          variant="default"
          onClick={() => {
            onChange('examinerName', former.name);
            onChange('examinerLicense', former.licence);
            setChanging(false);
          }}
        >
          Cancel
        </Button>
      )}
    </Group>
  );
}

/** The number that the staff register has for the assigned doctor stands until somebody else examines. */
export function LicenceField({ assignedDoctor, ...field }: ExamFieldProps & Partial<ExaminerFieldsProps>) {
  const { id = '', name = '' } = assignedDoctor ?? {};
  const words = withoutDoctorTitle(name).split(/\s+/);
  // No lookup runs for a read-only field or without an assigned doctor, and then the number is not
  // locked on this account.
  const registered = useLoaded({
    choice: [id, name],
    when: !field.readOnly && id !== '',
    load: () => findDoctorForUser(id, [words.at(-1) ?? '', words[0] ?? '']),
    every: 0,
  });
  const number = registered.data?.licenseNumber;
  // All three must hold: a registered number exists, the form has exactly this number, and the
  // examiner is the assigned doctor. Changing the name therefore opens the field again.
  const isRegistered =
    Boolean(number) &&
    asText(field.data.examinerLicense) === number &&
    isSamePerson(asText(field.data.examinerName), name);
  return <ExamTextField {...field} readOnly={field.readOnly || isRegistered} />;
}

const ASSISTANT_ROLES = ['Doctor', 'Nurse', 'Head Nurse'];

const findAssistants = async (search: string): Promise<StaffMember[]> => {
  const query = { ...(search && { search }), role: ASSISTANT_ROLES.join(','), limit: 20 };
  const found = await staffService.getAll(query);
  // The roles are checked again on the answer, and a person needs a name to show and one of the
  // two ids to serve as key.
  return found.filter(
    ({ _id, userId, name, role }) => (userId || _id) && name && ASSISTANT_ROLES.includes(role),
  );
};

/** Who helps: people of the staff with their role, or any text. */
export function AssistantsField({ data, path, label, onChange, readOnly }: ExamFieldProps) {
  // Anything but a list counts as no assistants. Each one is stored as plain text, such as "Jane
  // Doe (Nurse)", without a link to the staff entry.
  const value = getAtPath(data, path);
  return (
    <Entries
      label={label}
      entries={(Array.isArray(value) ? value : []).map(asText)}
      blank=""
      addLabel="Add assistant"
      readOnly={readOnly}
      onChange={people => onChange(path, people)}
    >
      {(person, at, put) => (
        <SuggestInput
          ariaLabel={`Assistant ${at + 1}`}
          placeholder="Search staff or type name and role"
          readOnly={readOnly}
          value={person}
          onChange={put}
          onPick={({ name, role }) => put(role ? `${name} (${role})` : name)}
          search={findAssistants}
          itemKey={member => member._id || member.userId}
          itemName={member => member.name}
          itemSub={member => [member.role, member.department].filter(Boolean).join(' · ')}
        />
      )}
    </Entries>
  );
}

let laboratories: ReturnType<typeof facilitySettingsService.getAllLaboratories> | undefined;

/** Asked for once; an empty answer is no answer to keep. */
async function findLaboratories(search: string) {
  // The promise is kept, not its result, so searches that start while the first request is running
  // share it.
  laboratories ??= facilitySettingsService.getAllLaboratories();
  const all = await laboratories.catch(() => []);
  // A failed request also ends up here as an empty list, so the next search asks again.
  if (all.length === 0) laboratories = undefined;
  return all.filter(({ name }) => holdsTyped(name, search));
}

export function LaboratoryField({ data, path, label, onChange, readOnly }: ExamFieldProps) {
  return (
    <SuggestInput
      label={label}
      placeholder="Search laboratory or type a name"
      emptyText="No laboratories found"
      readOnly={readOnly}
      value={asText(getAtPath(data, path))}
      onChange={text => onChange(path, text)}
      onPick={({ name }) => onChange(path, name)}
      search={findLaboratories}
      itemKey={({ id }) => id}
      itemName={({ name }) => name}
    />
  );
}
