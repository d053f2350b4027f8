/*
 * Keeps three operation names in state and stores a reordered list whenever a row is moved; each
 * name is key, name and content at once, so no two may be equal.
 */
import { useState } from 'react';
import { movedTo } from '#core/kit/words';
import { SortableRows } from '#ui/sortable/SortArea';

/** A list that somebody puts in order. */
export function OperationsInOrder() {
  const [cases, setCases] = useState<readonly string[]>(['Hernia', 'Appendix', 'Gall bladder']);
  return (
    <div style={{ padding: 20, width: 320 }}>
      <SortableRows
        label="Operations of the day"
        rows={cases}
        keyOf={each => each}
        nameOf={each => each}
        onMove={(from, to) => setCases(movedTo(cases, from, to))}
      >
        {each => <span>{each}</span>}
      </SortableRows>
    </div>
  );
}
