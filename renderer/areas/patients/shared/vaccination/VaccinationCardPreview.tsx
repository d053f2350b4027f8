import { PrintableDocumentDialog } from '#ui/print/PrintableDocumentDialog';
import type { VaccinationCardDocument } from './vaccinationCard';

interface VaccinationCardPreviewProps {
  card: VaccinationCardDocument;
  onClose: () => void;
}

/** The card as it will lie on paper, to print or keep. */
export const VaccinationCardPreview = ({ card, onClose }: VaccinationCardPreviewProps) => (
  <PrintableDocumentDialog
    title="Vaccination Card Preview"
    closeLabel="Close vaccination card preview"
    {...card}
    onClose={onClose}
  />
);
