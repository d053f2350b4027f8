import { Select, Stack, Text } from '@mantine/core';
import { useState } from 'react';
import { departmentsService } from '#areas/departments/services/departmentsService';
import { customFormsService, hasNoForms } from '#areas/forms/services/customFormsService';
import { ClinicalFormPanel } from '#areas/forms/shared/ClinicalFormPanel';
import { inside, listOf } from '#core/kit/answers';
import { Loaded } from '#ui/data/Loaded';
import { useLoaded } from '#ui/data/useLoaded';
import { mayLeave } from '#ui/dialogs/unsaved';
import type { SpecialtyPanelProps } from './clinicTypes';

const NO_FORMS =
  'No built-in intake forms are set up for this department. Your facility\'s own forms for this department are in the "Department forms" bar above. The Super Admin can add built-in intake forms on the department\'s settings.';

const NO_FORMS_AT_ALL =
  "No forms are set up for this department. The Super Admin can add built-in intake forms on the department's settings.";

/** The department's intake forms, each once, the required ones first. */
async function formsOf(departmentId: string, signal: AbortSignal): Promise<string[]> {
  const department = inside(await departmentsService.getById(departmentId, signal));
  const codes = [department.requiredIntakeForms, department.optionalIntakeForms]
    .flatMap(list => listOf<unknown>(list))
    .filter(code => typeof code === 'string');
  return [...new Set(codes)];
}

/** For departments whose clinic has no record of its own: their intake forms, one at a time. */
export function IntakeFormsPanel({ departmentId, enrolment, canEdit, user }: SpecialtyPanelProps) {
  const [chosen, setChosen] = useState('');
  const forms = useLoaded({ choice: [departmentId], load: signal => formsOf(departmentId, signal) });
  const { patientId, _id } = enrolment;
  const hasNone = forms.data?.length === 0;
  // The bar of the facility's own forms stands there only where it has any.
  const own = useLoaded({
    choice: [departmentId, _id],
    when: hasNone,
    load: signal =>
      customFormsService.available(
        {
          touchpoint: 'department.workspace',
          workspaceTab: 'specialty',
          patientId,
          departmentId,
          enrolmentId: _id,
          encounterId: _id,
          encounterType: 'ENROLMENT',
        },
        signal,
      ),
  });
  const choose = async (code: string | null) => {
    if (code && (await mayLeave())) setChosen(code);
  };
  // What could not be loaded is no "none": the bar stands there, and says so.
  const hasBar = own.data ? own.data.forms.length > 0 : Boolean(own.error) && !hasNoForms(own.error);
  const none = !own.loading && (
    <Text size="sm" c="dimmed" p="md">
      {hasBar ? NO_FORMS : NO_FORMS_AT_ALL}
    </Text>
  );
  return (
    <Loaded from={forms} failed="The department's forms could not be loaded." empty={none}>
      {codes => {
        const code = codes.includes(chosen) ? chosen : codes[0]!;
        return (
          <Stack p="md" gap="md">
            <Select
              label="Form"
              w={320}
              data={codes.map(value => ({ value, label: value.replaceAll('_', ' ') }))}
              value={code}
              onChange={next => void choose(next)}
              allowDeselect={false}
            />
            <ClinicalFormPanel
              key={code}
              formCode={code}
              patientId={enrolment.patientId}
              currentUserId={user.id}
              readOnly={!canEdit}
            />
          </Stack>
        );
      }}
    </Loaded>
  );
}
