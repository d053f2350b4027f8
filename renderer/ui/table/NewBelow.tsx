import './new-below.css';

const NAMED = 3;

interface NewBelowProps {
  names: readonly string[];
  /** One of them may be in danger, and stands far below for now. */
  critical?: boolean;
}

/** Says who came into a list whose rows stand still under the pointer; it moves none of them itself. */
export function NewBelow({ names, critical }: NewBelowProps) {
  if (names.length === 0) return null;
  const isNamed = names.length <= NAMED && names.every(Boolean);
  return (
    <div className="ui-new-below" role="status">
      <span data-critical={critical || undefined}>
        New: {isNamed ? names.join(', ') : names.length}
        {critical && ' · critical'}
      </span>
    </div>
  );
}
