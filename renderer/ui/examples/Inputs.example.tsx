/*
 * Sets the date, suggestion, staff and password inputs side by side. The first three are
 * controlled from state here, while the password field keeps its own text and the last picker's
 * choice is dropped.
 */
import { SimpleGrid, Stack } from '@mantine/core';
import { useState } from 'react';
import { holdsTyped } from '#core/kit/searchText';
import { DateInput } from '#ui/inputs/DateInput';
import { PasswordInput } from '#ui/inputs/PasswordInput';
import { StaffCombobox } from '#ui/inputs/StaffCombobox';
import { StaffUserPicker } from '#ui/inputs/StaffUserPicker';
import { SuggestInput } from '#ui/inputs/SuggestInput';

const laboratories = ['Central Laboratory', 'Harbour Laboratory', 'Lakeside Pathology'];
const staff = [
  { id: '1', firstName: 'Alice', lastName: 'Namaliu', role: 'Doctor' },
  { id: '2', firstName: 'Peter', lastName: 'Kaupa', role: 'Nurse' },
  { id: '3', firstName: 'Miriam', lastName: 'Aihi', role: 'Nurse' },
];

/**
 * Async although the list is local, so the input waits for it as it would for a remote search.
 */
const findLaboratories = async (text: string) => laboratories.filter(name => holdsTyped(name, text));

export function InputsExample() {
  // Held as year-month-day text, not as a Date.
  const [birthDate, setBirthDate] = useState('1984-05-03');
  // Typing and picking both write here. That works because an item is its own name, so free text
  // and a picked laboratory are the same kind of value.
  const [laboratory, setLaboratory] = useState('');
  // Holds the id and not the name; '2' selects Peter Kaupa from the staff list.
  const [nurse, setNurse] = useState('2');
  return (
    <Stack component="main" p="lg" bg="white" maw={720}>
      <SimpleGrid cols={2}>
        <DateInput
          label="Date of birth"
          value={birthDate}
          onChange={event => setBirthDate(event.target.value)}
        />
        <SuggestInput
          label="Laboratory"
          placeholder="Pick one or type its name"
          value={laboratory}
          onChange={setLaboratory}
          onPick={setLaboratory}
          search={findLaboratories}
          itemKey={name => name}
          itemName={name => name}
        />
        <StaffCombobox
          label="Nurse"
          value={nurse}
          onChange={setNurse}
          options={staff}
          getSublabel={person => person.role}
        />
        <PasswordInput label="Password" placeholder="your password" defaultValue="secret" />
        <StaffUserPicker onPick={() => {}} />
      </SimpleGrid>
    </Stack>
  );
}
