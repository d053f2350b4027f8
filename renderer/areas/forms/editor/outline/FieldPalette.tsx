/*
 * Shows what can be added to a form: field types by group and, where the caller can take them,
 * standard blocks on a second tab. The groups are built once from FORM_FIELD_TYPES when the module
 * loads, then matched on render with the field types passed in. An item can be clicked, which
 * calls onAdd, or dragged, which hands its type to the surrounding sort area.
 */
import { UnstyledButton } from '@mantine/core';
import { IconLock } from '@tabler/icons-react';
import { memo, useState } from 'react';
import { ViewTabs } from '#ui/page/ViewTabs';
import { useCarriable } from '#ui/sortable/SortArea';
import { fieldTypeName } from '../../services/builderWords';
import type { StandardBlockTemplate } from '../../services/formBlocks';
import type { FormBuilderMeta } from '../../services/formBuilding';
import type { FormDraft } from '../../services/formPlaces';
import { FORM_FIELD_TYPES } from '../../services/formRules';
import { BlockPalette } from './BlockPalette';

/** The kinds of question, group by group. */
export const FIELD_PALETTE_GROUPS = [...new Set(Object.values(FORM_FIELD_TYPES))].map(group => ({
  group,
  types: Object.entries(FORM_FIELD_TYPES).flatMap(([type, its]) => (its === group ? [type] : [])),
}));

/**
 * Taken from the metadata so that it follows any change there; the code here relies on type,
 * allowed and reason.
 */
type FieldType = FormBuilderMeta['fieldTypes'][number];

interface PaletteItemProps {
  type: FieldType;
  onAdd: (type: string) => void;
}

function PaletteItem({ type: { type, allowed, reason }, onAdd }: PaletteItemProps) {
  const name = fieldTypeName(type);
  // The id carries the prefix "palette:" and the data the kind 'palette', which set a new field
  // apart from the sections and fields already in the outline. The last argument switches dragging
  // off for a type that is not allowed.
  const carriable = useCarriable(`palette:${type}`, { kind: 'palette', type }, !allowed);
  const hint = allowed
    ? `Add ${name} (click, or drag into the form)`
    : reason || 'Not available at your facility’s level';
  // The drag props are spread first, so the title, disabled and onClick written after them take
  // precedence over any of the same name.
  return (
    <UnstyledButton {...carriable} title={hint} disabled={!allowed} onClick={() => onAdd(type)}>
      {name}
      {!allowed && <IconLock size={13} aria-label="Not available" />}
    </UnstyledButton>
  );
}

interface FieldPaletteProps {
  fieldTypes: readonly FieldType[];
  onAdd: (type: string) => void;
  draft: FormDraft;
  meta: FormBuilderMeta;
  /** Without it there are field types only. */
  onAddBlock?: (block: StandardBlockTemplate) => void;
}

/** What can be put into a form, by a click or by dragging. */
export const FieldPalette = memo(function FieldPalette(props: FieldPaletteProps) {
  const { fieldTypes, onAdd, draft, meta, onAddBlock } = props;
  // Lives as long as the palette is mounted, so adding something does not lead back to the first
  // tab.
  const [tab, setTab] = useState<'fields' | 'blocks'>('fields');
  // Tabs appear only if there is a handler for blocks and at least one block that is not
  // mandatory. Without them the fields are shown whatever the tab says.
  const hasBlocks = onAddBlock && meta.standardBlocks.some(({ mandatory }) => !mandatory);
  // One locked type is enough to show the explanation at the foot of the list.
  const isLocked = fieldTypes.some(({ allowed }) => !allowed);
  return (
    <nav className="fe-palette" aria-label="Field types" data-blocks={tab === 'blocks' || undefined}>
      {hasBlocks && (
        <ViewTabs
          label="What to add"
          value={tab}
          onChange={setTab}
          options={[
            { value: 'fields', label: 'Fields' },
            { value: 'blocks', label: 'Standard blocks' },
          ]}
        />
      )}
      {hasBlocks && tab === 'blocks' ? (
        <BlockPalette draft={draft} meta={meta} onAdd={onAddBlock} />
      ) : (
        <>
          <h2>Add a field</h2>
          {FIELD_PALETTE_GROUPS.map(({ group, types }) => {
            // Walks the types of the group and looks each one up, so the order comes from
            // FORM_FIELD_TYPES and not from the list passed in. A type that is not in that list
            // yields [] and disappears, and a group left empty gets no heading.
            const offered = types.flatMap(type => fieldTypes.find(each => each.type === type) ?? []);
            return (
              offered.length > 0 && (
                <section key={group}>
                  <h3>{group}</h3>
                  {offered.map(type => (
                    <PaletteItem key={type.type} type={type} onAdd={onAdd} />
                  ))}
                </section>
              )
            );
          })}
          {isLocked && (
            <p className="fe-hint">
              <IconLock size={12} aria-hidden /> locked types are not available at your facility's level;
              hover for the reason.
            </p>
          )}
        </>
      )}
    </nav>
  );
});
