/*
 * Shows a locked standard block, or one question of it, and explains why it can't be edited. The
 * version that the draft refers to decides which questions are looked up. If `fieldCode` is found
 * among them, the facts of that question are listed; otherwise the block's description, a possible
 * upgrade and the remove button appear. Both buttons just call back with the block, so the draft
 * is changed by the caller.
 */
import { Button } from '@mantine/core';
import { IconLock } from '@tabler/icons-react';
import { counted } from '#core/display/counts';
import { FactList } from '#ui/page/FactList';
import { fieldTypeName, PREFILL_SOURCES, wordFor } from '../../services/builderWords';
import { blockFields, blockUpgrades, type StandardBlockTemplate } from '../../services/formBlocks';
import type { FormDraft } from '../../services/formPlaces';
import { removalHint } from '../outline/BlockSection';

interface BlockInfoPanelProps {
  block: StandardBlockTemplate;
  /** One question of the block. */
  fieldCode?: string;
  draft: FormDraft;
  /**
   * While this list has entries the remove button is disabled, and its hint is made from the same
   * list.
   */
  requiredBy: readonly string[];
  onRemove: (block: StandardBlockTemplate) => void;
  onUpgrade: (block: StandardBlockTemplate) => void;
}

/** Why a block is as it is; nothing of it can be changed here. */
export function BlockInfoPanel(props: BlockInfoPanelProps) {
  const { block, fieldCode, draft, requiredBy, onRemove, onUpgrade } = props;
  const reference = draft.blocks?.find(({ code }) => code === block.code);
  // The draft's own version comes first: if it refers to version 1 and the template is at 2, the
  // questions of version 1 are shown. The template's version is the fallback for a block without a
  // reference in the draft.
  const version = reference?.version ?? block.version;
  // Without a `fieldCode`, or with one that this version lacks, nothing is found and the panel
  // shows the block as a whole.
  const field = blockFields(block, version).find(({ code }) => code === fieldCode);
  const off = reference?.optionalOff?.length ?? 0;
  // The draft is cut down to this one reference so that the first result belongs to this block and
  // not to another one in the draft. If there is no result, `upgrade` is undefined and the offer
  // stays hidden.
  const [upgrade] = blockUpgrades({ ...draft, blocks: reference ? [reference] : [] }, [block]);
  // Taken from the template and independent of `field.required`, so "No · surveillance-required ★"
  // is a possible result.
  const isRequired = field && block.requiredMembers.includes(field.code);
  const feeds = block.feedsLabel ? ` Feeds ${block.feedsLabel}.` : '';
  // Worked out for each question, but listed only for one that has a `codeSystem`.
  const codes = field?.codeSystem === 'supply_item' ? 'Facility pharmacy items' : 'ICD-10';
  return (
    <section aria-label="Locked block settings" className="fe-block-info">
      <h2>
        <IconLock size={14} aria-hidden /> {field?.label ?? block.name}
      </h2>
      {field ? (
        <FactList
          facts={[
            ['Code', field.code],
            ['Type', fieldTypeName(field.type)],
            ['Required', `${field.required ? 'Yes' : 'No'}${isRequired ? ' · surveillance-required ★' : ''}`],
            ['Answers', field.options?.map(({ label }) => label).join(' · '), true],
            ['Unit', field.unit],
            ['Pre-filled from', field.prefill && wordFor(PREFILL_SOURCES, field.prefill)],
            ['Codes', field.codeSystem && codes],
            ['Shown', field.conditional && 'Only when an earlier answer calls for it', true],
          ]}
        />
      ) : (
        <>
          {block.description && <p>{block.description}</p>}
          <p>
            Standard block {block.code} v{version}
            {off > 0 && ` · ${counted(off, 'optional question')} off`}
          </p>
        </>
      )}
      <p className="fe-hint">
        <b>Why locked?</b> {block.whyLocked || 'Defined nationally.'}
        {feeds}
      </p>
      {!field && upgrade && (
        <div className="fe-note">
          <b>
            Version {upgrade.to} is there{upgrade.retired && `; version ${upgrade.from} is retired`}.
          </b>
          {upgrade.added.length > 0 && <p>Added: {upgrade.added.join(', ')}</p>}
          {upgrade.removed.length > 0 && <p>Removed: {upgrade.removed.join(', ')}</p>}
          {upgrade.changed.length > 0 && <p>Changed: {upgrade.changed.join(', ')}</p>}
          <Button size="compact-sm" variant="light" onClick={() => onUpgrade(block)}>
            Take version {upgrade.to}
          </Button>
        </div>
      )}
      {!field && (
        <Button
          variant="default"
          size="xs"
          disabled={requiredBy.length > 0}
          title={removalHint(requiredBy)}
          onClick={() => onRemove(block)}
        >
          Remove block
        </Button>
      )}
    </section>
  );
}
