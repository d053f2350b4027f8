/*
 * Lets somebody choose a department's specialty, look at the intake forms that come with it and
 * say how consultations are asked for. The form belongs to the parent and is changed through
 * `setDepartment`; only the open preview is kept here. Choosing a specialty changes several fields
 * at once, and those are worked out by `withSpecialty`.
 */
import { Button, Checkbox, Group, Select, Text, Textarea } from '@mantine/core';
import { useState } from 'react';
import { SPECIALTIES_BY_CATEGORY, SPECIALTY_BY_CODE } from '#areas/specialty/vocabulary';
import { type DepartmentEditorForm, withSpecialty } from './editorRules';
import { FormLayoutPreview, formTitle } from './FormLayoutPreview';

interface DepartmentSpecialtyFieldsProps {
  department: DepartmentEditorForm;
  /**
   * Takes only the fields that change, so the parent has to merge them into the form and not
   * replace it.
   */
  setDepartment: (changes: Partial<DepartmentEditorForm>) => void;
  /** Of a new department, whose type it is and which it may take its name from. */
  isPrimary?: boolean;
  /** Nobody has chosen it: it was found in the name. */
  isGuess?: boolean;
}

/**
 * Built once when the module loads, since the vocabulary doesn't depend on the department. The
 * label holds name and abbreviation, so both show in the list.
 */
const CHOICES = SPECIALTIES_BY_CATEGORY.map(({ category, specialties }) => ({
  group: category,
  items: specialties.map(({ code, name, abbreviation }) => ({
    value: code,
    label: `${name} (${abbreviation})`,
  })),
}));

/** What a department is for, and how others may ask it for an opinion. */
export function DepartmentSpecialtyFields(props: DepartmentSpecialtyFieldsProps) {
  // `isPrimary` changes more than the labels: it is passed to `withSpecialty`, which then also
  // fills in the name unless one was typed. Clearing the field gives null, passed on as '', which
  // empties the required and the optional intake forms.
  const { department, setDepartment, isPrimary = false, isGuess = false } = props;
  // The code of the form being previewed; undefined keeps the preview closed.
  const [preview, setPreview] = useState<string>();
  // Looked up by the code chosen at this moment, so the buttons follow the selection before
  // anything is saved. An empty or unknown code gives an empty list, which hides the whole
  // section.
  const forms = SPECIALTY_BY_CODE.get(department.specialtyCode)?.defaultIntakeForms ?? [];
  return (
    <>
      <Select
        label={isPrimary ? 'Department Type' : 'Clinical Specialty'}
        description={
          isPrimary
            ? '(recommended for report matching)'
            : isGuess && 'Guessed from the name. Saving stores it: please check.'
        }
        placeholder={isPrimary ? 'Select department type...' : 'Select specialty (optional)'}
        data={CHOICES}
        value={department.specialtyCode || null}
        onChange={code => setDepartment(withSpecialty(department, code ?? '', isPrimary))}
        nothingFoundMessage="No specialties found"
        searchable
        clearable
        mb="md"
      />
      {forms.length > 0 && (
        <div style={{ marginBottom: 16 }}>
          <Text size="sm" fw={500} mb={4}>
            Required Intake Forms
          </Text>
          <Group gap="xs">
            {forms.map(code => (
              <Button
                key={code}
                variant="default"
                size="compact-sm"
                title="Click to preview form layout"
                onClick={() => setPreview(code)}
              >
                {formTitle(code)}
              </Button>
            ))}
          </Group>
        </div>
      )}
      <Checkbox
        label="Accepts consultation requests"
        checked={department.acceptsConsultations}
        onChange={event => setDepartment({ acceptsConsultations: event.currentTarget.checked })}
        mb="md"
      />
      <Textarea
        label="Consultation Instructions"
        placeholder="Instructions shown to requesting doctors (e.g., 'Include CT scan results')"
        rows={2}
        value={department.consultationInstructions}
        onChange={event => setDepartment({ consultationInstructions: event.currentTarget.value })}
        mb="md"
      />
      <FormLayoutPreview formCode={preview} onClose={() => setPreview(undefined)} />
    </>
  );
}
