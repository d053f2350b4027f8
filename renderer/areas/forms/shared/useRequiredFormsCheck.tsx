import { Button, List, Text } from '@mantine/core';
import { type ReactNode, useRef, useState } from 'react';
import { isFeatureVisible } from '#core/access/features';
import { ModalFrame } from '#ui/dialogs/ModalFrame';
import { Toast } from '#ui/feedback/Toast';
import { customFormsService, type MissingForms } from '../services/customFormsService';
import { workspaceTabSuffix } from '../vocabulary';

export interface RequiredFormsContext {
  patientId?: string;
  encounterId?: string;
  encounterType?: string;
  departmentId?: string;
}

export interface RequiredFormsCheck {
  /** Runs the action, unless forms are missing and the person goes back to fill them. Its failure reaches the caller. */
  check: (context: RequiredFormsContext, action: () => unknown) => Promise<void>;
  /** The question alone: whether the encounter may be closed now. */
  mayClose: (context: RequiredFormsContext) => Promise<boolean>;
  /** What asks the person; the screen puts it into its output. */
  dialog: ReactNode;
}

const UNCHECKED = 'The required forms could not be checked. Please see for yourself whether any is missing.';
const READING_TIME = 8000;

async function missingForms(context: RequiredFormsContext): Promise<MissingForms | undefined> {
  if (!isFeatureVisible('forms.custom') || !context.patientId || !context.encounterId) return undefined;
  try {
    return await customFormsService.required(context);
  } catch {
    // Nobody is kept in hospital by a form; but they must not believe that all was filled.
    Toast.warning(UNCHECKED, READING_TIME);
    return undefined;
  }
}

/**
 * Before an encounter is closed: are the forms filled that its places require?
 *
 * `const forms = useRequiredFormsCheck()`, then `forms.check({ patientId, encounterId, encounterType: 'IPD' }, discharge)`
 * and `{forms.dialog}` in the output.
 */
export function useRequiredFormsCheck(): RequiredFormsCheck {
  const [open, setOpen] = useState<MissingForms & { answer: (mayClose: boolean) => void }>();
  const isChecking = useRef(false);
  const mayClose = async (context: RequiredFormsContext) => {
    // The server may take its time: whoever presses again meanwhile must not close the encounter twice.
    if (isChecking.current) return false;
    isChecking.current = true;
    const found = await missingForms(context);
    isChecking.current = false;
    if (!found || found.missing.length === 0) return true;
    return new Promise<boolean>(answer => setOpen({ ...found, answer }));
  };
  const answer = (isClosed: boolean) => {
    setOpen(undefined);
    open?.answer(isClosed);
  };
  const goBack = () => answer(false);
  const dialog = open && (
    <ModalFrame
      title={open.enforced ? 'Fill the required forms first' : 'Required forms not filled'}
      onClose={goBack}
      onEscape={goBack}
    >
      <Text size="sm">
        {open.enforced
          ? 'These forms are required before this can be closed:'
          : 'These forms are marked required here and have not been filled:'}
      </Text>
      <List my="sm" size="sm">
        {open.missing.map(({ formCode, name, touchpointLabel, ...place }) => (
          <List.Item key={`${formCode} ${touchpointLabel}`}>
            <b>{name}</b>
            {touchpointLabel && ` — ${touchpointLabel}`}
            {workspaceTabSuffix(place)}
          </List.Item>
        ))}
      </List>
      <Text size="sm" mb="md">
        You can fill them from the Forms bar on the patient's screen.
      </Text>
      <div className="dialog-foot">
        {!open.enforced && (
          <Button variant="default" onClick={() => answer(true)}>
            Continue anyway
          </Button>
        )}
        <Button onClick={goBack} data-autofocus>
          Go back and fill them
        </Button>
      </div>
    </ModalFrame>
  );
  return {
    check: async (context, action) => {
      if (await mayClose(context)) await action();
    },
    mayClose,
    dialog,
  };
}
