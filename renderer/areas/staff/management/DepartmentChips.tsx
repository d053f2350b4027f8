import { typedList } from '#core/kit/words';
import { Tag } from '#ui/badges/Tag';

/** The departments in which somebody works; the one that asks for them stands out. */
export function DepartmentChips({ departments, highlight }: { departments: string; highlight?: string }) {
  const names = typedList(departments);
  if (names.length === 0) return <Tag color="neutral">In no department yet</Tag>;
  return (
    <span className="sreq-chips">
      {names.map(name => (
        <Tag key={name} color={name === highlight ? 'info' : 'neutral'}>
          {name}
        </Tag>
      ))}
    </span>
  );
}
