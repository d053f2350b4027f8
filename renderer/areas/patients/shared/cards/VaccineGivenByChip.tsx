import { Tag } from '#ui/badges/Tag';

/** Who gave a vaccine, with their role. */
export function VaccineGivenByChip({ name, role }: { name?: string; role?: string }) {
  if (!name && !role) return null;
  return (
    <span>
      by {name || 'unknown'} {role && <Tag>{role}</Tag>}
    </span>
  );
}
