/*
 * Shows a Health ID card in a dialog with buttons to print it or save it as a PDF. The caller
 * loads the card and passes it in with its loading and error state; the dialog shows a
 * placeholder, the card or an error accordingly. Both actions run through `told`, which turns a
 * failure into a toast.
 */
import { Alert, Button, Skeleton, Text } from '@mantine/core';
import { IconPrinter } from '@tabler/icons-react';
import { apiErrorMessage } from '#core/kit/errors';
import { useAction } from '#ui/data/useAction';
import { Dialog } from '#ui/dialogs/Dialog';
import { Toast } from '#ui/feedback/Toast';
import { SaveFileButton } from '#ui/files/SaveFileButton';
import { downloadHealthIdCardPdf, printHealthIdCard } from './cardOutput';
import { HealthIdCard } from './HealthIdCard';
import type { HealthIdCardData } from './healthIdRules';

interface HealthIdCardModalProps {
  isOpen: boolean;
  onClose: () => void;
  data?: HealthIdCardData | null;
  loading?: boolean;
  error?: string | null;
}

/** A patient's Health ID card, to print or to keep as a PDF. */
export function HealthIdCardModal({ isOpen, ...props }: HealthIdCardModalProps) {
  // Closing unmounts the dialog, so its action state starts afresh at the next opening.
  return isOpen ? <CardDialog {...props} /> : null;
}

/**
 * Wraps a piece of work so that its rejection ends here as a toast, with `failed` as the fallback
 * text. useAction therefore sees a normal end in either case.
 */
const told = (work: () => Promise<unknown>, failed: string) => async () => {
  try {
    await work();
  } catch (error) {
    Toast.error(apiErrorMessage(error, failed));
  }
};

function CardDialog({ onClose, data, loading, error }: Omit<HealthIdCardModalProps, 'isOpen'>) {
  // Printing is handed no card data, unlike saving. Its button appears only while the card is on
  // show.
  const print = useAction(told(printHealthIdCard, 'The card could not be printed.'));
  const save = useAction(
    told(async () => data && (await downloadHealthIdCardPdf(data)), 'The card could not be saved.'),
  );
  // Loading wins over data: a card still held from before is hidden, together with its buttons,
  // until loading ends. The error is shown only when there is neither loading nor data.
  const isShown = !loading && Boolean(data);
  return (
    <Dialog
      title="Health ID card"
      size={832}
      onClose={onClose}
      foot={
        isShown && (
          <>
            <SaveFileButton of={save}>Download Pdf</SaveFileButton>
            <Button leftSection={<IconPrinter size={16} />} loading={print.busy} onClick={() => print.run()}>
              Print Card
            </Button>
          </>
        )
      }
    >
      {loading && (
        <>
          <Text size="sm" c="dimmed" mb="xs" role="status">
            Loading Health ID Card...
          </Text>
          <Skeleton height={412} />
        </>
      )}
      {isShown && data && <HealthIdCard card={data} />}
      {!loading && !data && <Alert color="critical">{error || 'Failed to load Health ID Card.'}</Alert>}
    </Dialog>
  );
}
