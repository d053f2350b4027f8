import { Tag } from '#ui/badges/Tag';

const COLORS: Readonly<Record<string, string>> = {
  pending: 'warning',
  approved: 'good',
  rejected: 'critical',
  withdrawn: 'neutral',
};

/** How a request stands, in the word of whoever decides. */
export const RequestStatus = ({ of }: { of: string }) => <Tag color={COLORS[of] ?? 'neutral'}>{of}</Tag>;
