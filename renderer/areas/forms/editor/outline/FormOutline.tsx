/*
 * Lists the sections of the draft in order and decides for each whether it is a standard block or
 * an ordinary section. Both kinds sit in one sortable list, so they can be moved among each other.
 * Everything shown is derived from the props, and every change leaves through the handlers, which
 * are passed on to the rows. Below the list come the fields removed since the live version and the
 * button for a new section.
 */
import { Button } from '@mantine/core';
import { IconLock, IconPlus } from '@tabler/icons-react';
import { memo } from 'react';
import { SortList } from '#ui/sortable/SortArea';
import type { diffDraftFields } from '../../services/draftChanges';
import type { GroupedIssues } from '../../services/draftCheck';
import { blockUpgrades, type StandardBlockTemplate, sectionOfBlock } from '../../services/formBlocks';
import type { FormDraft } from '../../services/formPlaces';
import { fieldsOfSection } from '../../services/formRules';
import type { EditorSelection } from '../useFormEditing';
import { BlockSection } from './BlockSection';
import { OutlineSection } from './OutlineSection';

/**
 * One bundle for the whole outline. It is passed down as it is to the memoised field rows, so it
 * should keep its identity between renders; a new object each time would make every row render
 * again.
 */
export interface OutlineHandlers {
  onSelectSection: (key: string) => void;
  onSelectField: (code: string) => void;
  onDuplicateField: (code: string) => void;
  onRemoveField: (code: string) => void;
  onAddSection: () => void;
  onSelectBlock: (blockCode: string) => void;
  /**
   * Takes the block's code first and the question's code second, whereas onSelectField needs the
   * field code alone.
   */
  onSelectBlockField: (blockCode: string, code: string) => void;
  onToggleBlockMember: (block: StandardBlockTemplate, code: string, isIncluded: boolean) => void;
  onRemoveBlock: (block: StandardBlockTemplate) => void;
  /** The places at which the form needs the block. */
  blockRequiredBy: (blockCode: string) => readonly string[];
}

interface FormOutlineProps {
  draft: FormDraft;
  selection: EditorSelection;
  issues: GroupedIssues;
  /**
   * Codes of the fields that the rows label as published.
   */
  lockedCodes: ReadonlySet<string>;
  /**
   * The result of comparing the draft's fields: status gives 'new' or 'changed' by field code, and
   * removed lists the fields that no longer have a row to carry a tag.
   */
  changes: ReturnType<typeof diffDraftFields>;
  handlers: OutlineHandlers;
  /**
   * The definitions of the standard blocks; which of them the form uses is recorded in
   * draft.blocks.
   */
  blocks: readonly StandardBlockTemplate[];
}

/** The sections of a form with their questions, in the order in which they are asked. */
export const FormOutline = memo(function FormOutline(props: FormOutlineProps) {
  const { draft, selection, issues, lockedCodes, changes, handlers, blocks } = props;
  // A section is a block only if a definition has its key and the draft also refers to that
  // definition's code. If either is missing the result is undefined and the section is drawn as an
  // ordinary one.
  const blockOf = (key: string) => {
    const block = blocks.find(each => sectionOfBlock(each).key === key);
    const reference = draft.blocks?.find(({ code }) => code === block?.code);
    return block && reference && { block, reference };
  };
  // Worked out once for all sections; each block then only looks for its own code in the result.
  const upgrades = blockUpgrades(draft, blocks);
  // The ids given to SortList follow the order of draft.sections and use the same "section:"
  // prefix as the items inside, since the list and its items find each other by id.
  return (
    <div className="fe-outline">
      <SortList ids={draft.sections.map(({ key }) => `section:${key}`)}>
        {draft.sections.map(section => {
          // Runs before the ordinary case, because a block brings its own fields and must not be
          // drawn as a section with editable rows.
          const standard = blockOf(section.key);
          if (standard)
            return (
              <BlockSection
                key={section.key}
                block={standard.block}
                blockRef={standard.reference}
                hasUpdate={upgrades.some(({ code }) => code === standard.block.code)}
                requiredBy={handlers.blockRequiredBy(standard.block.code)}
                issues={issues.byBlock[standard.block.code]}
                selection={selection}
                onSelectBlock={handlers.onSelectBlock}
                onSelectField={handlers.onSelectBlockField}
                onToggleMember={handlers.onToggleBlockMember}
                onRemove={handlers.onRemoveBlock}
              />
            );
          // An ordinary section gets the grouped issues whole, since it needs both its own and
          // those of its fields; a block above gets only its own list.
          return (
            <OutlineSection
              key={section.key}
              section={section}
              fields={fieldsOfSection(draft, section.key)}
              selection={selection}
              issues={issues}
              lockedCodes={lockedCodes}
              changes={changes}
              handlers={handlers}
            />
          );
        })}
      </SortList>
      {draft.sections.length === 0 && <p className="fe-hint">Click a field on the left to begin.</p>}
      {changes.removed.length > 0 && (
        <p className="fe-hint">
          Removed since the live version (old entries keep them):{' '}
          {changes.removed.map(({ label }) => label).join(', ')}
        </p>
      )}
      <Button
        size="compact-sm"
        variant="subtle"
        leftSection={<IconPlus size={14} />}
        onClick={handlers.onAddSection}
      >
        Add section
      </Button>
      <p className="fe-core" title="Filled automatically on every form; feeds surveillance reports">
        <IconLock size={14} aria-hidden /> Record details — patient, age group, residence, encounter,
        facility, department and recorder are added to every form automatically.
      </p>
    </div>
  );
});
