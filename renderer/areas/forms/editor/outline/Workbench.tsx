/*
 * Puts the palette and the outline inside one sort area, which is what lets an item be dragged
 * from the first into the second. It adds no state and only shares out its props.
 */
import { type ComponentProps, memo } from 'react';
import { SortArea } from '#ui/sortable/SortArea';
import { FieldPalette } from './FieldPalette';
import { FormOutline } from './FormOutline';

/**
 * Built from the props of the three children, so a new prop on one of them is asked for here too.
 * Those omitted are filled in below, from meta or as JSX children.
 */
interface WorkbenchProps
  extends Omit<ComponentProps<typeof SortArea>, 'children'>,
    Omit<ComponentProps<typeof FieldPalette>, 'fieldTypes'>,
    Omit<ComponentProps<typeof FormOutline>, 'blocks'> {
  /**
   * Makes the palette pane inert, so nothing in it can be clicked, focused or dragged.
   */
  readOnly: boolean;
}

/** What can be added, and the outline into which it is dragged. Typing in a question's settings leaves it alone. */
export const Workbench = memo(function Workbench(props: WorkbenchProps) {
  // Whatever is not named here goes to FormOutline through the rest object. The draft is named
  // because both panes need it.
  const { nameOf, takes, onDrop, readOnly, onAdd, onAddBlock, draft, meta, ...outline } = props;
  return (
    <SortArea nameOf={nameOf} takes={takes} onDrop={onDrop}>
      <div className="fe-pane" inert={readOnly}>
        <FieldPalette
          fieldTypes={meta.fieldTypes}
          onAdd={onAdd}
          draft={draft}
          meta={meta}
          onAddBlock={onAddBlock}
        />
      </div>
      <div className="fe-pane">
        <FormOutline {...outline} draft={draft} blocks={meta.standardBlocks} />
      </div>
    </SortArea>
  );
});
