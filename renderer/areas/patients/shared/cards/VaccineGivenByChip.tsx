import { Tag } from '#ui/badges/Tag';

const COLORS: [word: string, color: string][] = [
  ['doctor', 'blue'],
  ['nurse', 'green'],
  ['admin', 'violet'],
];

/** Who gave a vaccine, with their role. */
export function VaccineGivenByChip({ name, role }: { name?: string; role?: string }) {
  if (!name && !role) return null;
  const color = COLORS.find(([word]) => role?.toLowerCase().includes(word))?.[1] ?? 'gray';
  return (
    <span>
      by {name || 'unknown'} {role && <Tag color={color}>{role}</Tag>}
    </span>
  );
}
