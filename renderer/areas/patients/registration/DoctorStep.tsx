/*
 * Lets the user pick a department and a doctor, both held by the caller and handed back in as
 * props. The two choices are independent here: the department does not narrow the doctors, only
 * the search text does. The doctors are radio buttons sharing one name, and choosing one reports
 * the whole row.
 */
import { Select, Text } from '@mantine/core';
import { useState } from 'react';
import { Loaded } from '#ui/data/Loaded';
import type { LoadedState } from '#ui/data/useLoaded';
import { SearchBox } from '#ui/page/Toolbar';
import { PatientPicture } from '../shared/PatientPicture';
import type { DoctorRow } from './doctorRules';
import './registration.css';

/**
 * The name is copied from the label of the chosen option, so it can be used later without looking
 * the department up again. Clearing the select gives null instead.
 */
export interface ChosenDepartment {
  id: string;
  name: string;
}

interface DoctorStepProps {
  doctors: LoadedState<DoctorRow[]>;
  departments: LoadedState<{ value: string; label: string }[]>;
  doctor: DoctorRow | null;
  onDoctor: (doctor: DoctorRow | null) => void;
  department: ChosenDepartment | null;
  onDepartment: (department: ChosenDepartment | null) => void;
}

/**
 * Looks for the text as one unbroken piece, not word by word: for a doctor named 'Ana Cole',
 * 'cole' matches but 'cole ana' does not. Blank text is contained in every string, so all doctors
 * match.
 */
const matches = (doctor: DoctorRow, text: string) =>
  `${doctor.name} ${doctor.subtitle} ${doctor.departmentName}`
    .toLowerCase()
    .includes(text.trim().toLowerCase());

/** Who will see the patient, if that is known already. */
export function DoctorStep(props: DoctorStepProps) {
  const { doctors, departments, doctor, onDoctor, department, onDepartment } = props;
  const [text, setText] = useState('');
  return (
    <>
      <Select
        label="Department"
        placeholder={departments.error ? 'The departments could not be loaded' : 'Any'}
        data={departments.data ?? []}
        value={department?.id ?? null}
        clearable
        searchable
        mb="md"
        onChange={(id, option) => onDepartment(id && option ? { id, name: option.label } : null)}
      />
      <SearchBox value={text} onChange={setText} placeholder="Doctor, specialty or department" />
      <Loaded from={doctors} failed="The doctors could not be loaded." empty="No doctors work here yet">
        {all => {
          // Filtering hides rows but leaves the choice alone: a chosen doctor who does not match
          // the text stays chosen in the caller, though no radio button shows it.
          const shown = all.filter(each => matches(each, text));
          return (
            <fieldset className="reg-candidates" aria-label="Doctors">
              {shown.map(each => (
                <label
                  key={each._id}
                  className="reg-choice"
                  data-chosen={each._id === doctor?._id || undefined}
                >
                  <input
                    type="radio"
                    name="doctor"
                    checked={each._id === doctor?._id}
                    onChange={() => onDoctor(each)}
                  />
                  <PatientPicture name={each.name} photo={each.avatar} size={36} />
                  <div className="reg-candidate-who">
                    <Text size="sm" fw={600} truncate>
                      {each.name}
                    </Text>
                    <Text size="xs" c="dimmed" truncate>
                      {[each.subtitle, each.departmentName].filter(Boolean).join(' • ')}
                    </Text>
                  </div>
                </label>
              ))}
              {shown.length === 0 && (
                <Text size="sm" c="dimmed">
                  No doctor matches “{text.trim()}”
                </Text>
              )}
            </fieldset>
          );
        }}
      </Loaded>
    </>
  );
}
