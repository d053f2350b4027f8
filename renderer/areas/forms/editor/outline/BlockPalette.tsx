/*
 * Renders the palette of standard blocks and the card that offers one block. The palette leaves
 * out mandatory blocks, splits the rest into those hinted at by the form's places and those listed
 * by category, and draws both groups with the same card. A card keeps just its preview state;
 * whether its block is already in the form is read from the draft on each render, and adding goes
 * out through onAdd.
 */
import { Button, UnstyledButton } from '@mantine/core';
import { IconInfoCircle, IconLock, IconPlus } from '@tabler/icons-react';
import { useState } from 'react';
import { counted } from '#core/display/counts';
import { Tag } from '#ui/badges/Tag';
import { BLOCK_FEED_LABELS, wordFor } from '../../services/builderWords';
import { placementBlockHints, type StandardBlockTemplate } from '../../services/formBlocks';
import { type FormBuilderMeta, pointLabel } from '../../services/formBuilding';
import type { FormDraft } from '../../services/formPlaces';

/**
 * Keys are matched against a block's category, and the order here is the order of the "All blocks"
 * sections.
 */
const CATEGORIES = { surveillance: 'Surveillance', supply: 'Supply' };

/** Which reports a block feeds. "Reports" says nothing where there is more to say. */
export function BlockFeedTags({ block: { feeds } }: { block: StandardBlockTemplate }) {
  // 'context' is dropped only when the block feeds something else too: ['context', x] shows x
  // alone, while a lone ['context'] is kept so that the block still has a tag.
  const told = feeds.length > 1 ? feeds.filter(feed => feed !== 'context') : feeds;
  return told.map(feed => (
    <Tag key={feed} color="info">
      {wordFor(BLOCK_FEED_LABELS, feed)}
    </Tag>
  ));
}

interface BlockCardProps {
  block: StandardBlockTemplate;
  /**
   * Replaces the Add button by a plain note, so a block in the draft cannot be added a second time
   * from its card.
   */
  added: boolean;
  /** Why it is proposed: "required at ED triage". */
  why?: string;
  onAdd: (block: StandardBlockTemplate) => void;
}

export function BlockCard({ block, added, why, onAdd }: BlockCardProps) {
  // Each card opens and closes by itself, so several previews can be open at once.
  const [isOpen, setOpen] = useState(false);
  const { name, description, feedsLabel, available, requiredMembers, optionalMembers } = block;
  // Headings and static text ask nothing, so they are neither counted nor previewed: five fields
  // with one heading give four questions.
  const questions = block.fields.filter(({ type }) => type !== 'heading' && type !== 'static_text');
  // An empty reason falls back to the general text as well, since || is used. The same words serve
  // as the visible note and as the tooltip of the disabled button.
  const reason = block.reason || 'Not available at your facility';
  return (
    <article className="fe-block-card">
      <header>
        <b>{name}</b> <BlockFeedTags block={block} />
      </header>
      <small>{[counted(questions.length, 'question'), why].filter(Boolean).join(' · ')}</small>
      {!available && (
        <small>
          <IconLock size={12} aria-hidden /> {reason}
        </small>
      )}
      <div>
        <UnstyledButton onClick={() => setOpen(open => !open)} aria-expanded={isOpen}>
          <IconInfoCircle size={13} aria-hidden /> {isOpen ? 'Hide' : 'Preview'}
        </UnstyledButton>
        {added ? (
          <span>Added ✓</span>
        ) : (
          <Button
            size="compact-xs"
            variant="light"
            leftSection={<IconPlus size={12} />}
            disabled={!available}
            title={available ? `Add “${name}” to the form` : reason}
            aria-label={`Add “${name}”`}
            onClick={() => onAdd(block)}
          >
            Add
          </Button>
        )}
      </div>
      {isOpen && (
        <div className="fe-block-preview">
          {description && <p>{description}</p>}
          {feedsLabel && <p>Feeds: {feedsLabel}</p>}
          <ul>
            {questions.map(({ code, label }) => (
              <li key={code}>
                {label}
                {requiredMembers.includes(code) && <span title="Surveillance-required"> ★</span>}
                {optionalMembers.includes(code) && ' (optional)'}
              </li>
            ))}
          </ul>
        </div>
      )}
    </article>
  );
}

interface BlockPaletteProps {
  draft: FormDraft;
  meta: FormBuilderMeta;
  onAdd: (block: StandardBlockTemplate) => void;
}

const REASONS = { required: 'required at', suggested: 'suggested for', offered: 'offered for' } as const;

/** Blocks that are the same everywhere; those that the form's places call for come first. */
export function BlockPalette({ draft, meta, onAdd }: BlockPaletteProps) {
  // Mandatory blocks are never offered here. FieldPalette uses the same test to decide whether to
  // show the blocks tab, so the two have to change together.
  const blocks = meta.standardBlocks.filter(({ mandatory }) => !mandatory);
  // Holds one record per kind, keyed by block code, whose values are the lists of place names that
  // a card joins into its reason.
  const hints = placementBlockHints(draft, meta.blockTemplates, code => pointLabel(meta, code));
  // The order is a ranking: it decides which kind wins for a block with several hints, and which
  // cards come first.
  const kinds = ['required', 'suggested', 'offered'] as const;
  // Gives the first kind that has the code, so a block both required and offered counts as
  // required; undefined means no hint. Object.hasOwn keeps a code from matching a name inherited
  // from Object.prototype.
  const kindOf = ({ code }: StandardBlockTemplate) => kinds.find(kind => Object.hasOwn(hints[kind], code));
  // Each block has one kind at most, so it appears once here. Within a kind the order of
  // standardBlocks is kept.
  const suggested = kinds.flatMap(kind => blocks.filter(block => kindOf(block) === kind));
  const card = (block: StandardBlockTemplate) => {
    // Without a kind there is no reason, and the card shows only its number of questions. With
    // one, the non-null assertion below holds because kindOf has just found the code in that
    // record.
    const kind = kindOf(block);
    return (
      <BlockCard
        key={block.code}
        block={block}
        added={draft.blocks?.some(({ code }) => code === block.code) === true}
        why={kind && `${REASONS[kind]} ${hints[kind][block.code]!.join(', ')}`}
        onAdd={onAdd}
      />
    );
  };
  return (
    <>
      <h3>Suggested for this form</h3>
      {suggested.length > 0 ? (
        suggested.map(card)
      ) : (
        <p className="fe-hint">
          Choose where the form appears (bottom bar) to see the blocks suggested for it.
        </p>
      )}
      {Object.entries(CATEGORIES).map(([category, label]) => {
        // Blocks with a hint are already listed above, so they are left out here; otherwise their
        // cards would appear twice. A category with nothing left gets no heading.
        const others = blocks.filter(block => block.category === category && !kindOf(block));
        return (
          others.length > 0 && (
            <section key={category}>
              <h3>All blocks · {label}</h3>
              {others.map(card)}
            </section>
          )
        );
      })}
      <p className="fe-hint">
        <IconLock size={12} aria-hidden /> Blocks are defined nationally: their questions are the same at
        every facility, so surveillance and the supply system can count them.
      </p>
    </>
  );
}
