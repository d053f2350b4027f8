/*
 * Shows an intake form in a read-only dialog, and turns form codes into readable titles for this
 * dialog and for the buttons that open it.
 */
import { Button, Text } from '@mantine/core';
import { CustomFormRenderer } from '#areas/forms/shared/CustomFormRenderer';
import { Dialog } from '#ui/dialogs/Dialog';

interface FormLayoutPreviewProps {
  /**
   * Undefined or empty means closed, so the parent can keep the component in place and open it by
   * setting a code.
   */
  formCode: string | undefined;
  onClose: () => void;
}

/**
 * CARDIAC_ASSESSMENT becomes "CARDIAC ASSESSMENT"; the capitals stay.
 */
export const formTitle = (code: string): string => code.replaceAll('_', ' ');

/** A form as it will look, with nobody's answers in it. */
export function FormLayoutPreview({ formCode, onClose }: FormLayoutPreviewProps) {
  if (!formCode) return null;
  return (
    <Dialog
      title={`Form Preview — ${formTitle(formCode)}`}
      size={820}
      onClose={onClose}
      foot={
        <Button variant="default" onClick={onClose}>
          Close
        </Button>
      }
    >
      <Text size="sm" c="dimmed" mb="md">
        This is a blank preview of the form layout. No patient data is loaded.
      </Text>
      <CustomFormRenderer formCode={formCode} readOnly />
    </Dialog>
  );
}
