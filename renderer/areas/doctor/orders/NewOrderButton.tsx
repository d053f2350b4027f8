/*
 * Asks for a patient in a dialog and then goes to that patient's page, where the ordering itself
 * is done. Nothing is created or stored here.
 */
import { Button } from '@mantine/core';
import { IconPlus } from '@tabler/icons-react';
import { useState } from 'react';
import { Dialog } from '#ui/dialogs/Dialog';
import { PatientSearch } from '#ui/inputs/PatientSearch';
import type { ScreenProps } from '#ui/shell/screen';

/** Whatever is ordered is ordered for somebody, on their page. */
export function NewOrderButton({ onNavigate }: Pick<ScreenProps, 'onNavigate'>) {
  // The dialog is mounted only while this is true, so each opening begins with an empty search.
  const [isOpen, setOpen] = useState(false);
  const close = () => setOpen(false);
  return (
    <>
      <Button leftSection={<IconPlus size={16} />} onClick={() => setOpen(true)}>
        New order
      </Button>
      {isOpen && (
        <Dialog
          title="Who is the order for?"
          sub="The patient's page opens. Everything you can order is listed there under “Order”."
          size={480}
          onClose={close}
          foot={leave => (
            <Button variant="default" onClick={leave}>
              Cancel
            </Button>
          )}
        >
          <PatientSearch
            label="Patient"
            data-autofocus
            mb="md"
            value={null}
            onChange={patient => {
              // The search can also report that nobody is chosen; the dialog then stays open.
              // Otherwise it is closed before the page changes, and a copy of the patient is
              // handed on.
              if (!patient) return;
              close();
              onNavigate('patientDetails', { ...patient });
            }}
          />
        </Dialog>
      )}
    </>
  );
}
