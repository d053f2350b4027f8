/*
 * Draws an ordinary section of the outline and a row for each of its fields. The section is at
 * once an item in the list of sections, a drop target, and the holder of a sortable list of its
 * own fields. It looks up issues, changes and published state by field code and gives each row
 * only its share, so that a memoised row depends on little. Clicks go to the shared handlers with
 * the section key or field code.
 */
import { ActionIcon, UnstyledButton } from '@mantine/core';
import { IconCopy, IconX } from '@tabler/icons-react';
import { memo } from 'react';
import { counted } from '#core/display/counts';
import { Tag } from '#ui/badges/Tag';
import { SortHandle, SortList, useDropZone, useSortItem } from '#ui/sortable/SortArea';
import { fieldTypeName } from '../../services/builderWords';
import type { diffDraftFields } from '../../services/draftChanges';
import type { GroupedIssues, LintIssue } from '../../services/draftCheck';
import type { FormField, FormSection } from '../../services/formDefinition';
import { IssueBadge } from '../IssueMarks';
import type { EditorSelection } from '../useFormEditing';
import type { OutlineHandlers } from './FormOutline';

interface OutlineSectionProps {
  section: FormSection;
  /**
   * The fields of this section alone, already in the order in which they are shown.
   */
  fields: readonly FormField[];
  selection: EditorSelection;
  issues: GroupedIssues;
  lockedCodes: ReadonlySet<string>;
  changes: ReturnType<typeof diffDraftFields>;
  handlers: OutlineHandlers;
}

export function OutlineSection(props: OutlineSectionProps) {
  const { section, fields, selection, issues, lockedCodes, changes, handlers } = props;
  const { key, title } = section;
  // Makes the section itself movable. The id must match the entry that FormOutline builds from the
  // same key.
  const item = useSortItem(`section:${key}`, { kind: 'section', key });
  // A second registration, under the prefix "drop:" so that it does not collide with the section's
  // own id. It covers the list as a whole, which gives an empty section, with no rows to aim at, a
  // place to drop a field.
  const zone = useDropZone(`drop:${key}`, { kind: 'drop', section: key });
  // Both kind and key are compared, because a selected field or block also has a key.
  const isOpen = selection?.kind === 'section' && selection.key === key;
  // A section may have an empty title; the label and the header then say "Untitled section" so
  // that there is still something to read and click.
  return (
    <section
      ref={item.ref}
      style={item.style}
      className="fe-section"
      aria-label={title || 'Untitled section'}
      data-carried={item.carried || undefined}
      data-open={isOpen || undefined}
    >
      <header>
        <SortHandle label={`Move section ${title}`} {...item.handle} />
        <UnstyledButton aria-current={isOpen || undefined} onClick={() => handlers.onSelectSection(key)}>
          {title || <i>Untitled section</i>}
        </UnstyledButton>
        <IssueBadge issues={issues.bySection[key]} />
        <small>{counted(fields.length, 'field')}</small>
      </header>
      <SortList ids={fields.map(({ code }) => `field:${code}`)}>
        <ul ref={zone.ref} data-over={zone.over || undefined}>
          {fields.map(field => (
            <OutlineFieldRow
              key={field.code}
              field={field}
              open={selection?.kind === 'field' && selection.key === field.code}
              issues={issues.byField[field.code]}
              published={lockedCodes.has(field.code)}
              change={changes.status[field.code]}
              handlers={handlers}
            />
          ))}
          {fields.length === 0 && <li className="fe-hint">Drag a field here, or click one on the left</li>}
        </ul>
      </SortList>
    </section>
  );
}

interface OutlineFieldRowProps {
  field: FormField;
  /**
   * A plain boolean instead of the selection itself: when another field is selected, only the rows
   * that open or close see a changed prop.
   */
  open: boolean;
  /**
   * Undefined when nothing was reported for the field.
   */
  issues?: readonly LintIssue[];
  /**
   * Only adds a word to the row; it does not disable any of the tools.
   */
  published: boolean;
  /**
   * Left undefined for a field without a recorded change, which then has no tag.
   */
  change?: 'new' | 'changed';
  handlers: OutlineHandlers;
}

/**
 * Memoised, so a render of the section can skip rows whose props are the same. That works only
 * while field, issues and handlers keep their identity between renders.
 */
const OutlineFieldRow = memo(function OutlineFieldRow(props: OutlineFieldRowProps) {
  const { field, open, issues, published, change, handlers } = props;
  const { code, label, type, section, required, conditional, sensitive } = field;
  // The id pairs with the "field:" entries of the section's SortList. The data also names the
  // section the field comes from, so that a drop can be told apart as a move within it or out of
  // it.
  const item = useSortItem(`field:${code}`, { kind: 'field', code, section });
  // Conditions that do not hold leave a falsy entry, which is filtered out before joining; a plain
  // field shows its type name alone.
  const detail = [
    fieldTypeName(type),
    conditional && 'shown when…',
    sensitive && 'sensitive',
    published && 'published',
  ];
  // False flags become undefined so that the data attributes are absent, since React would
  // otherwise write them out as "false".
  return (
    <li
      ref={item.ref}
      style={item.style}
      data-carried={item.carried || undefined}
      data-over={item.over || undefined}
      data-open={open || undefined}
    >
      <SortHandle label={`Move ${label}`} {...item.handle} />
      <UnstyledButton aria-current={open || undefined} onClick={() => handlers.onSelectField(code)}>
        {label ? `${label}${required ? '\u00a0*' : ''}` : <i>No label</i>}
        <small>{detail.filter(Boolean).join(' · ')}</small>
      </UnstyledButton>
      <IssueBadge issues={issues} />
      {change && <Tag color={change === 'new' ? 'good' : 'info'}>{change === 'new' ? 'New' : 'Changed'}</Tag>}
      <span className="fe-row-tools">
        <ActionIcon
          size="sm"
          title="Duplicate"
          aria-label={`Duplicate ${label}`}
          onClick={() => handlers.onDuplicateField(code)}
        >
          <IconCopy size={15} />
        </ActionIcon>
        <ActionIcon
          size="sm"
          title="Remove"
          aria-label={`Remove ${label}`}
          onClick={() => handlers.onRemoveField(code)}
        >
          <IconX size={15} />
        </ActionIcon>
      </span>
    </li>
  );
});
