/*
 * Shows a finished card document in a dialog, shrunk to the width at hand, and saves it as a PDF
 * on request. The preview draws the card's HTML in a frame of full page size and scales that
 * frame, so line breaks don't depend on the dialog's width. The download works from the same card
 * object, not from the frame.
 */
import { Button } from '@mantine/core';
import { useElementSize } from '@mantine/hooks';
import { IconDownload } from '@tabler/icons-react';
import { apiErrorMessage } from '#core/kit/errors';
import { useAction } from '#ui/data/useAction';
import { Dialog } from '#ui/dialogs/Dialog';
import { Toast } from '#ui/feedback/Toast';
import { downloadVaccinationCardPdf, type VaccinationCardDocument } from './vaccinationCard';

/** A4 in pixels, as a browser lays it out. */
const PAGE = { width: 793.695, height: 1122.5115 };

interface VaccinationCardPreviewProps {
  card: VaccinationCardDocument;
  onClose: () => void;
}

/** The card as it will be printed, and the button that keeps it as a PDF. */
export function VaccinationCardPreview({ card, onClose }: VaccinationCardPreviewProps) {
  const { ref, width } = useElementSize();
  // Width is 0 until the element has been measured, which counts as full size. A page is never
  // enlarged: 1000 pixels give 1, while 396.8475 give 0.5. The box around the frame is sized by
  // the same factor, because a CSS transform leaves the space an element takes unchanged.
  const scale = width > 0 ? Math.min(1, width / PAGE.width) : 1;
  const save = useAction(async () => {
    // The error is caught here and shown as a toast, because this dialog doesn't display the
    // action's own error.
    try {
      await downloadVaccinationCardPdf(card);
    } catch (error) {
      Toast.error(apiErrorMessage(error, 'The vaccination card could not be saved.'));
    }
  });
  return (
    <Dialog
      title="Vaccination Card Preview"
      size={850}
      closeLabel="Close vaccination card preview"
      onClose={onClose}
      foot={
        <Button
          leftSection={<IconDownload size={16} />}
          disabled={save.busy}
          onClick={() => save.run()}
          data-autofocus
        >
          {save.busy ? 'Downloading...' : 'Download PDF'}
        </Button>
      }
    >
      <div ref={ref}>
        <div style={{ width: PAGE.width * scale, height: PAGE.height * scale, margin: '0 auto' }}>
          <iframe
            title="Vaccination Card Preview"
            sandbox=""
            srcDoc={card.html}
            style={{
              width: '210mm',
              height: '297mm',
              border: 0,
              transform: `scale(${scale})`,
              transformOrigin: 'top left',
            }}
          />
        </div>
      </div>
    </Dialog>
  );
}
