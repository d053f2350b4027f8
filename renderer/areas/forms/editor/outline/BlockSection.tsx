/*
 * Draws one standard block as a section of the outline, with its questions locked in place. The
 * block definition supplies names and the lists of required and optional members, while the form's
 * reference to it supplies the version and the optional questions switched off. From these two it
 * works out which rows are off and why. It holds no state of its own: selecting, switching a
 * member and removing are all passed to callbacks.
 */
import { ActionIcon, Checkbox, UnstyledButton } from '@mantine/core';
import { IconLock, IconX } from '@tabler/icons-react';
import { Tag } from '#ui/badges/Tag';
import { SortHandle, useSortItem } from '#ui/sortable/SortArea';
import { fieldTypeName } from '../../services/builderWords';
import { isError, type LintIssue } from '../../services/draftCheck';
import {
  type BlockReference,
  blockFields,
  codesLeftOff,
  type StandardBlockTemplate,
  sectionOfBlock,
} from '../../services/formBlocks';
import type { EditorSelection } from '../useFormEditing';
import { BlockFeedTags } from './BlockPalette';

interface BlockSectionProps {
  block: StandardBlockTemplate;
  /**
   * The form's own record of the block: the version it uses and the optional questions it leaves
   * off.
   */
  blockRef: BlockReference;
  /** A newer version can be taken, in the block's settings. */
  hasUpdate: boolean;
  /**
   * Names of the places that need the block. While this is not empty, the remove button is
   * disabled and its tooltip lists them.
   */
  requiredBy: readonly string[];
  issues?: readonly LintIssue[];
  selection: EditorSelection;
  onSelectBlock: (blockCode: string) => void;
  onSelectField: (blockCode: string, code: string) => void;
  /**
   * The last argument is the new state of the checkbox: true puts the question back, false leaves
   * it off.
   */
  onToggleMember: (block: StandardBlockTemplate, code: string, isIncluded: boolean) => void;
  onRemove: (block: StandardBlockTemplate) => void;
}

/**
 * With two places A and B this gives "Required at A, B"; with none, the ordinary label of the
 * button.
 */
export const removalHint = (requiredBy: readonly string[]): string =>
  requiredBy.length > 0 ? `Required at ${requiredBy.join(', ')}` : 'Remove block';

/** A standard block among the sections: it can be moved, but its questions are as they are. */
export function BlockSection(props: BlockSectionProps) {
  const { block, blockRef, hasUpdate, requiredBy, issues = [], selection } = props;
  const { code, name, feedsLabel, requiredMembers, optionalMembers } = block;
  // The section key is derived from the block and may not be taken for the block's code: sorting
  // goes by the key, selection and callbacks by the code.
  const { key } = sectionOfBlock(block);
  // The id must equal the one that FormOutline lists in its SortList, "section:" and the key. The
  // extra block code in the data tells this section from an ordinary one.
  const item = useSortItem(`section:${key}`, { kind: 'section', key, block: code });
  // Only errors count towards the "to fix" tag; lesser issues are not shown on the block.
  const faults = issues.filter(isError);
  // The fields are taken for the version that the form refers to, so the rows agree with the
  // version number printed under the header even when an update is available.
  const fields = blockFields(block, blockRef.version);
  const { optionalOff = [] } = blockRef;
  // Contains more than the user's own choices: a question can also be off because it depends on
  // one that was switched off.
  const off = codesLeftOff(fields, optionalOff);
  // A selected question of the block has the kind 'blockField', so it marks its row below and not
  // the whole section.
  const isOpen = selection?.kind === 'block' && selection.key === code;
  // The data attributes get undefined instead of false, because React would write
  // data-open="false" and a style rule that tests for the attribute would still match.
  return (
    <section
      ref={item.ref}
      style={item.style}
      className="fe-section fe-block"
      aria-label={name}
      data-carried={item.carried || undefined}
      data-open={isOpen || undefined}
    >
      <header>
        <SortHandle label={`Move block ${name}`} {...item.handle} />
        <UnstyledButton aria-current={isOpen || undefined} onClick={() => props.onSelectBlock(code)}>
          <IconLock size={13} aria-label="Standard block" /> {name}
        </UnstyledButton>
        {faults.length > 0 && (
          <Tag color="critical" title={faults.map(({ message }) => message).join('\n')}>
            {faults.length} to fix
          </Tag>
        )}
        <BlockFeedTags block={block} />
        <ActionIcon
          size="sm"
          aria-label={`Remove block ${name}`}
          title={removalHint(requiredBy)}
          disabled={requiredBy.length > 0}
          onClick={() => props.onRemove(block)}
        >
          <IconX size={15} />
        </ActionIcon>
      </header>
      <p className="fe-hint">
        Standard block: {name} v{blockRef.version}
        {feedsLabel && ` (feeds ${feedsLabel})`}
      </p>
      {hasUpdate && (
        <UnstyledButton className="fe-update" onClick={() => props.onSelectBlock(code)}>
          Standard block update available
        </UnstyledButton>
      )}
      <ul>
        {fields.map(field => {
          // Marks the row as off for either cause, while the checkbox below reads optionalOff
          // alone. A question that is off by dependency therefore keeps its own tick, which counts
          // again once the other question is back.
          const isOff = off.has(field.code);
          const isOptional = optionalMembers.includes(field.code);
          const isSelected = selection?.kind === 'blockField' && selection.key === field.code;
          // The last entry appears only for a question that is off without having been switched
          // off itself. Entries that come out false or empty are filtered away before joining.
          const detail = [
            fieldTypeName(field.type),
            field.conditional && 'shown when…',
            isOff && !optionalOff.includes(field.code) && 'off (depends on a question switched off)',
          ];
          return (
            <li key={field.code} data-off={isOff || undefined} data-open={isSelected || undefined}>
              <IconLock size={14} aria-hidden />
              <UnstyledButton
                aria-current={isSelected || undefined}
                onClick={() => props.onSelectField(code, field.code)}
              >
                {field.label}
                {field.required && '\u00a0*'}
                {requiredMembers.includes(field.code) && <span title="Surveillance-required"> ★</span>}
                <small>{detail.filter(Boolean).join(' · ')}</small>
              </UnstyledButton>
              {isOptional && (
                <Checkbox
                  size="xs"
                  label="Include"
                  aria-label={`Include ${field.label}`}
                  title="Optional member: you may leave it off this form"
                  checked={!optionalOff.includes(field.code)}
                  onChange={event => props.onToggleMember(block, field.code, event.currentTarget.checked)}
                />
              )}
            </li>
          );
        })}
      </ul>
    </section>
  );
}
