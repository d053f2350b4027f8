/*
 * Shows a form dialog, two confirmations and a drawer, each as a component of its own that is open
 * from the start. None of them keeps state, and their handlers share one empty function.
 */
import { Button, SimpleGrid, Text, Textarea, TextInput } from '@mantine/core';
import { ConfirmModal } from '#ui/dialogs/ConfirmModal';
import { DeleteConfirmModal } from '#ui/dialogs/DeleteConfirmModal';
import { Dialog } from '#ui/dialogs/Dialog';
import { SideDrawer } from '#ui/dialogs/SideDrawer';

/**
 * Closing, cancelling and confirming all end here, so the examples never take themselves off the
 * screen.
 */
const nothing = () => {};

/**
 * Type submit makes the save button act through the form and not through a click handler. The
 * temperature of 45.2 lies just above the allowed 45, to show a field with its error.
 */
export function FormDialogExample() {
  return (
    <Dialog
      title="Record vital signs"
      sub="Peter Kaupa · VEL-204822 · Resus 1"
      onClose={nothing}
      onSubmit={nothing}
      foot={
        <>
          <Button variant="default">Cancel</Button>
          <Button type="submit">Save vitals</Button>
        </>
      }
    >
      <SimpleGrid cols={2} mb="md">
        <TextInput label="Blood pressure" defaultValue="88/54" rightSection="mmHg" rightSectionWidth={56} />
        <TextInput label="Temperature" defaultValue="45.2" error="Between 30 and 45 °C" />
      </SimpleGrid>
      <Textarea label="Note" rows={3} mb="md" />
    </Dialog>
  );
}

export function ConfirmExample() {
  return (
    <ConfirmModal
      title="Void this invoice?"
      message="INV-2041 leaves the patient's balance."
      reasonLabel="Reason"
      reasonRequired
      danger
      confirmLabel="Void invoice"
      onConfirm={nothing}
      onCancel={nothing}
    />
  );
}

/**
 * Takes an isOpen flag, whereas the other dialogs here are shown simply by being rendered.
 */
export function DeleteExample() {
  return <DeleteConfirmModal isOpen itemType="Shift" requireReason onConfirm={nothing} onCancel={nothing} />;
}

export function DrawerExample() {
  return (
    <SideDrawer
      title="Infusion pump 14"
      sub="ICU · due in 3 days"
      onClose={nothing}
      foot={<Button>Schedule</Button>}
    >
      <Text size="sm">Last serviced by the workshop in March.</Text>
    </SideDrawer>
  );
}
