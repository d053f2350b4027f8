import { Text } from '@mantine/core';
import { Tag } from '#ui/badges/Tag';
import type { PharmacyPrescriptionRow } from '../services/prescriptionRows';
import { CDS_SEVERITY_STYLES } from '../vocabulary';

interface CdsBadgeProps {
  of: PharmacyPrescriptionRow;
  what?: 'order' | 'prescription';
}

/** What decision support says of a prescription; the single findings are told on pointing at it. */
export function CdsBadge({ of: row, what = 'order' }: CdsBadgeProps) {
  const issues = row.detectedIssues
    .map(({ tier, detail }) => [tier, detail].filter(Boolean).join(': '))
    .join('\n');
  const isFlagged = Boolean(issues || row.hasAllergyWarning || row.hasDrugInteraction);
  if (row.cdsSeverity === 'none' && !isFlagged)
    return (
      <Text span size="sm" c="dimmed">
        {CDS_SEVERITY_STYLES.label(row.cdsSeverity)}
      </Text>
    );
  if (row.cdsSeverity && row.cdsSeverity !== 'none')
    return <CDS_SEVERITY_STYLES.Badge of={row.cdsSeverity} title={issues || undefined} />;
  if (isFlagged)
    return (
      <Tag color="warning" title={issues || 'Flagged by CDS'}>
        Flagged
      </Tag>
    );
  // The server said nothing: that is not "no interaction".
  return <Tag title={`No CDS severity returned for this ${what}`}>Not checked</Tag>;
}
