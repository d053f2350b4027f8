import { Tag } from '#ui/badges/Tag';
import type { PharmacyPrescriptionRow } from '../services/prescriptionRows';
import { CDS_SEVERITY_STYLES } from '../vocabulary';

interface CdsBadgeProps {
  of: PharmacyPrescriptionRow;
  /** Shown where the server said nothing: that is not "no interaction". */
  missing?: string;
  what?: 'order' | 'prescription';
}

/** What decision support says of a prescription; the single findings are told on pointing at it. */
export function CdsBadge({ of: row, missing = 'N/A', what = 'order' }: CdsBadgeProps) {
  const issues = row.detectedIssues
    .map(({ tier, detail }) => [tier, detail].filter(Boolean).join(': '))
    .join('\n');
  if (row.cdsSeverity) return <CDS_SEVERITY_STYLES.Badge of={row.cdsSeverity} title={issues || undefined} />;
  if (issues || row.hasAllergyWarning || row.hasDrugInteraction)
    return (
      <Tag color="warning" title={issues || 'Flagged by CDS'}>
        Flagged
      </Tag>
    );
  return <span title={`No CDS severity returned for this ${what}`}>{missing}</span>;
}
