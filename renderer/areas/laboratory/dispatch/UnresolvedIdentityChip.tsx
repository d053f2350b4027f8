import { Tag } from '#ui/badges/Tag';

interface UnresolvedIdentityChipProps {
  who: 'patient' | 'clinician';
  hint: string;
}

/** Stands where a name would be a guess. */
export const UnresolvedIdentityChip = ({ who, hint }: UnresolvedIdentityChipProps) => (
  <Tag color="warning" title={hint}>
    {who === 'patient' ? 'Patient not identified' : 'Clinician not identified'}
  </Tag>
);
