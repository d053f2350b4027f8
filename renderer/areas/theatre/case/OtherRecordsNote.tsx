/*
 * Puts a yellow notice above a form and, for those who may order, buttons that open the real
 * orders for the same patient. The text comes from the caller; the patient is found through the
 * booking. A single state says which dialog is open.
 */
import { Alert, Button, Group, Text } from '@mantine/core';
import { type ComponentProps, useState } from 'react';
import { LabOrderModal, PrescriptionComposer } from '#areas/doctor/shared/orderDialogs';
import { usePermissions } from '#core/access/accessHooks';
import { Dialog } from '#ui/dialogs/Dialog';
import type { TheatreBooking } from '../services/theatreBooking';
import { useBookingPatient } from '../shared/useBookingPatient';
import { useInnerForms } from '../shared/useInnerForms';

interface OtherRecordsNoteProps {
  booking: TheatreBooking;
  /** What nobody does because of this entry, and where it is ordered. */
  children: string;
  /**
   * Adds the button for prescribing; the laboratory test is offered without it.
   */
  medicines?: boolean;
}

/**
 * Gives the composer a dialog of its own, with the check on leaving that useInnerForms supplies.
 * The composer's type lets onClose be absent but the dialog needs it, so whoever uses this must
 * pass it.
 */
function PrescribeDialog(props: ComponentProps<typeof PrescriptionComposer>) {
  const onLeave = useInnerForms();
  return (
    <Dialog title="Prescribe a medicine" size={1260} onClose={props.onClose!} onLeave={onLeave}>
      <div className="tbd-prescribe">
        <PrescriptionComposer {...props} />
      </div>
    </Dialog>
  );
}

/** What stands here alone reaches nobody else: it says so, and opens the orders that do. */
export function OtherRecordsNote({ booking, children, medicines = false }: OtherRecordsNoteProps) {
  // One value for both dialogs, so they can't be open together.
  const [open, setOpen] = useState<'medicine' | 'test'>();
  const { patient } = useBookingPatient(booking);
  // Needs both the right to create orders and a patient on the booking. If either is missing, the
  // buttons go and the warning stays.
  const mayOrder = usePermissions().has('order', 'create') && booking.patientId !== '';
  const close = () => setOpen(undefined);
  return (
    <Alert color="yellow" mb="md">
      <Text size="sm">{children}</Text>
      {mayOrder && (
        <Group gap="xs" mt="xs">
          {medicines && (
            <Button size="xs" variant="default" onClick={() => setOpen('medicine')}>
              Prescribe a medicine
            </Button>
          )}
          <Button size="xs" variant="default" onClick={() => setOpen('test')}>
            Order a laboratory test
          </Button>
        </Group>
      )}
      {open === 'test' && <LabOrderModal patient={{ ...patient }} onClose={close} />}
      {open === 'medicine' && <PrescribeDialog patient={{ ...patient }} onClose={close} />}
    </Alert>
  );
}
