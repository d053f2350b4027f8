/*
 * Draws a button whose menu lists the clinical forms suitable for one patient and opens a
 * printable of the form that is pressed. The outer component holds only whether the menu is open;
 * the inner one is mounted while it is, and does the loading, filtering and printing. The list
 * passes through the age and gender rule before anything is drawn. Loading, failure and an empty
 * list are told inside the menu, which stays open after a press so that these words can be seen.
 */
import { Button, Menu, Text } from '@mantine/core';
import { IconPrinter } from '@tabler/icons-react';
import { useState } from 'react';
import { ageOf } from '#core/kit/dates';
import { apiErrorMessage } from '#core/kit/errors';
import { getFacilityId } from '#core/session/sessionStore';
import { useAction } from '#ui/data/useAction';
import { useLoaded } from '#ui/data/useLoaded';
import { clinicalFormsService } from '../services/clinicalFormsService';

export interface PrintFormsMenuProps {
  patientId: string;
  patientGender?: string;
  dateOfBirth?: string;
  admissionId?: string;
  className?: string;
}

/** Forms about giving birth, which other patients' menus leave out. */
export const LABOUR_FORM_CODES: readonly string[] = [
  'LABOUR_WARD_ADMISSION',
  'RECORD_OF_LABOUR',
  'POST_DELIVERY_OBSERVATION',
  'NEONATAL_OBSERVATION',
];

/**
 * Codes outside the labour list suit everybody. For the others age decides before gender: at 0
 * years only the neonatal sheet passes, whatever the gender, and from 1 to 11 none does. From 12
 * on, or with the age unknown, the gender must begin with f in either case, so a missing gender
 * leaves these forms out.
 */
export function isForPatient(formCode: string, gender = '', years?: number): boolean {
  if (!LABOUR_FORM_CODES.includes(formCode)) return true;
  // Its mother's pulse, written down on the record of a newborn girl, would be far too slow for her.
  if (years !== undefined && years < 12) return formCode === 'NEONATAL_OBSERVATION' && years === 0;
  return /^f/i.test(gender);
}

const ABOUT =
  'Prints the sheet as filed, under this facility’s letterhead. A form with no entries prints blank and ruled, for completion by hand.';

/** Prints any filed clinical form of the patient. */
export function PrintFormsMenu(props: PrintFormsMenuProps) {
  const [isOpen, setIsOpen] = useState(false);
  // Stands after the state hook because React needs the same hooks to run on each render, with or
  // without a patient.
  if (!props.patientId) return null;
  return (
    <Menu opened={isOpen} onChange={setIsOpen} position="bottom-end" width={320} closeOnItemClick={false}>
      <Menu.Target>
        <Button
          data-action="printForms"
          className={props.className}
          variant="default"
          leftSection={<IconPrinter size={16} />}
        >
          Print forms
        </Button>
      </Menu.Target>
      <Menu.Dropdown>
        <Menu.Label>Filed clinical forms</Menu.Label>
        {isOpen && <Forms {...props} />}
        <Menu.Divider />
        <Text size="xs" c="dimmed" px="sm" py={4}>
          {ABOUT}
        </Text>
      </Menu.Dropdown>
    </Menu>
  );
}

function Forms({ patientId, patientGender, dateOfBirth, admissionId }: PrintFormsMenuProps) {
  const forms = useLoaded({
    remember: 'filed clinical forms',
    choice: [getFacilityId()],
    load: signal => clinicalFormsService.list({}, signal),
  });
  // The service answers with ok set to false where it could not open the form; throwing turns that
  // into the action's error, which is shown under the list.
  const print = useAction(async (code: string) => {
    const answer = await clinicalFormsService.openPrintable(code, { patientId, admissionId });
    if (!answer.ok) throw new Error(answer.error);
  });
  // Stays undefined until a list has arrived, which keeps "none switched on" apart from "not
  // loaded yet". A load error is told only while there is no list to show.
  const shown = forms.data?.filter(({ formCode }) =>
    isForPatient(formCode, patientGender, ageOf(dateOfBirth)),
  );
  const said = (text: string, isProblem = false) => (
    <Text size="sm" px="sm" py={6} c={isProblem ? 'red.7' : 'dimmed'} role={isProblem ? 'alert' : 'status'}>
      {text}
    </Text>
  );
  return (
    <>
      {forms.loading && said('Loading…')}
      {Boolean(forms.error) &&
        !shown &&
        said(apiErrorMessage(forms.error, 'Could not load the form list.'), true)}
      {shown?.length === 0 && said('No clinical forms are switched on for this facility.')}
      {shown?.map(({ formCode, formName }) => {
        // The first argument of the running call is the form's code, so only the row that was
        // pressed is disabled and says it is preparing.
        const isPrinting = print.running?.[0] === formCode;
        return (
          <Menu.Item
            key={formCode}
            disabled={isPrinting}
            rightSection={
              <Text size="xs" c="dimmed">
                {isPrinting ? 'Preparing…' : 'PDF'}
              </Text>
            }
            onClick={() => print.run(formCode)}
          >
            {formName}
          </Menu.Item>
        );
      })}
      {print.error && said(print.error, true)}
    </>
  );
}
