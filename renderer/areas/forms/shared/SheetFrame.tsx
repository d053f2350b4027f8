/*
 * Gives a running sheet its common surroundings: identification, title, print button, notes, and
 * what went wrong in loading or printing. The caller loads the data and hands over the loaded
 * state together with the sheet's content as children. The children are drawn in any case, also
 * while nothing has loaded or after a failure, so they must cope with that themselves.
 */
import { Alert, Button, Group, Title } from '@mantine/core';
import { IconPrinter } from '@tabler/icons-react';
import type { ReactNode } from 'react';
import { apiErrorMessage } from '#core/kit/errors';
import { ActionError } from '#ui/data/ActionError';
import { Oldness } from '#ui/data/Loaded';
import { useAction } from '#ui/data/useAction';
import type { LoadedState } from '#ui/data/useLoaded';
import { clinicalFormsService, type FormPatient } from '../services/clinicalFormsService';
import type { ClinicalFormContext } from '../services/formDefinition';
import { PrintableFormHeader } from './PrintableFormHeader';
import './sheets.css';

interface SheetFrameProps {
  formCode: string;
  patient: FormPatient;
  title: string;
  note?: string;
  /** What must be known before one relies on the sheet. */
  warning?: string;
  /**
   * Only the context is read from the data here, for the header; the loading state, the error and
   * the reload serve the messages.
   */
  from: LoadedState<{ context: ClinicalFormContext | null }>;
  /**
   * Handed to apiErrorMessage together with the load error, for the alert that offers another try.
   */
  failed: string;
  children: ReactNode;
}

/** A running sheet of a patient: whose it is, how it is printed, and what is wrong with it. */
export function SheetFrame(props: SheetFrameProps) {
  const { formCode, patient, title, note, warning, from, failed, children } = props;
  // A refused print comes back as an answer, not as an exception. It is thrown here so that the
  // action holds it and ActionError can show it.
  const print = useAction(async () => {
    const { ok, error } = await clinicalFormsService.openPrintable(formCode, patient);
    if (!ok) throw new Error(error);
  });
  // With data at hand a failed reload does not bring up the red alert; Oldness is given the state
  // instead. The alert needs both an error and no data.
  return (
    <section className="cs-sheet" aria-label={title}>
      <PrintableFormHeader context={from.data?.context} />
      <Group justify="space-between" my="sm">
        <Title order={3}>{title}</Title>
        <Button
          variant="default"
          size="xs"
          leftSection={<IconPrinter size={14} />}
          loading={print.busy}
          onClick={() => print.run()}
        >
          Print sheet
        </Button>
      </Group>
      {note && <p className="cs-note">{note}</p>}
      {warning && (
        <Alert color="warning" role="alert" mb="sm">
          {warning}
        </Alert>
      )}
      {from.data ? (
        <Oldness from={from} />
      ) : (
        Boolean(from.error) && (
          <Alert color="red" role="alert" mb="sm">
            {apiErrorMessage(from.error, failed)}{' '}
            <Button variant="default" size="compact-xs" loading={from.loading} onClick={from.reload}>
              Try again
            </Button>
          </Alert>
        )
      )}
      <ActionError of={print} />
      {children}
    </section>
  );
}
