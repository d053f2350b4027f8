import { Button } from '@mantine/core';
import { IconPrinter } from '@tabler/icons-react';
import { useState } from 'react';
import { LaterDialog } from '../LaterDialog';

interface PrintFormsMenuProps {
  patientId: string;
  patientGender?: string;
}

/** The forms that were filed for the patient, to print. The clinical forms will bring the menu itself. */
export function PrintFormsMenu(_patient: PrintFormsMenuProps) {
  const [isOpen, setIsOpen] = useState(false);
  return (
    <>
      <Button
        data-action="printForms"
        variant="default"
        leftSection={<IconPrinter size={16} />}
        onClick={() => setIsOpen(true)}
      >
        Print forms
      </Button>
      {isOpen && <LaterDialog what="Printing filed forms" onClose={() => setIsOpen(false)} />}
    </>
  );
}
