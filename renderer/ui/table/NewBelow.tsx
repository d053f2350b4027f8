import './new-below.css';

const NAMED = 3;

/** Says who came into a list whose rows stand still under the pointer; it moves none of them itself. */
export function NewBelow({ names }: { names: readonly string[] }) {
  if (names.length === 0) return null;
  const isNamed = names.length <= NAMED && names.every(Boolean);
  return (
    <div className="ui-new-below" role="status">
      <span>New: {isNamed ? names.join(', ') : names.length}</span>
    </div>
  );
}
