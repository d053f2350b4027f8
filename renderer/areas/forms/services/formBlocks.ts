import { conditionsOf } from './draftReferences';
import type { FormField, FormSection } from './formDefinition';
import type { FormDraft } from './formPlaces';

interface BlockVersion {
  version: number;
  retired?: boolean;
  fields: readonly FormField[];
}

/** A block of questions that is the same at every facility, so that surveillance and supply can count them. */
export interface StandardBlockTemplate {
  code: string;
  name: string;
  version: number;
  category?: string;
  description?: string;
  /** The reports that it feeds, as codes and in words. */
  feeds: readonly string[];
  feedsLabel?: string;
  /** Part of every form; nobody chooses it. */
  mandatory?: boolean;
  available: boolean;
  /** Why it can't be added here. */
  reason?: string;
  whyLocked?: string;
  /** The last one is the block's own. */
  sections: readonly FormSection[];
  fields: readonly FormField[];
  requiredMembers: readonly string[];
  optionalMembers: readonly string[];
  previousVersions?: readonly BlockVersion[];
}

export type BlockReference = NonNullable<FormDraft['blocks']>[number];

/** The codes of blocks that a place asks for, proposes or offers. */
export interface BlockHints {
  required?: readonly string[];
  suggested?: readonly string[];
  offered?: readonly string[];
}

/** What the record fills in at the end of every form. */
export const CORE_BLOCK = 'STD_FORM_CORE';

export const sectionOfBlock = ({ sections }: Pick<StandardBlockTemplate, 'sections'>): FormSection =>
  sections.at(-1) ?? { key: '', title: '' };

/** The questions as they were at the version that a form has. */
export const blockFields = (block: StandardBlockTemplate, version: number): readonly FormField[] =>
  version === block.version
    ? block.fields
    : (block.previousVersions?.find(each => each.version === version)?.fields ?? block.fields);

/** The codes that a form leaves off: what was switched off, and what only follows from that. */
export function codesLeftOff(fields: readonly FormField[], off: readonly string[] = []): Set<string> {
  const gone = new Set(off);
  for (let before = -1; before < gone.size; ) {
    before = gone.size;
    for (const { code, conditional, scoreOf = [] } of fields) {
      const conditions = conditionsOf(conditional);
      const reads = (each: { field: string }) => gone.has(each.field);
      const isHidden = conditional?.any ? conditions.every(reads) : conditions.some(reads);
      const isEmpty = scoreOf.length > 0 && scoreOf.every(counted => gone.has(counted));
      if ((conditions.length > 0 && isHidden) || isEmpty) gone.add(code);
    }
  }
  return gone;
}

export function addStandardBlock(
  draft: FormDraft,
  block: StandardBlockTemplate | undefined,
  { atIndex = Infinity }: { atIndex?: number } = {},
): FormDraft {
  const { blocks = [] } = draft;
  if (!block || block.mandatory || blocks.some(({ code }) => code === block.code)) return draft;
  const { key, title } = sectionOfBlock(block);
  const sections = draft.sections.filter(section => section.key !== key);
  sections.splice(Math.max(0, Math.min(atIndex, sections.length)), 0, { key, title });
  return { ...draft, sections, blocks: [...blocks, { code: block.code, version: block.version }] };
}

export const removeStandardBlock = (draft: FormDraft, block: StandardBlockTemplate): FormDraft => ({
  ...draft,
  sections: draft.sections.filter(({ key }) => key !== sectionOfBlock(block).key),
  blocks: (draft.blocks ?? []).filter(({ code }) => code !== block.code),
});

const changeReference = (
  draft: FormDraft,
  code: string,
  change: (block: BlockReference) => BlockReference,
): FormDraft => ({
  ...draft,
  blocks: (draft.blocks ?? []).map(block => (block.code === code ? change(block) : block)),
});

/** Leaves an optional question of a block off this form, or takes it back. */
export const toggleBlockMember = (
  draft: FormDraft,
  blockCode: string,
  member: string,
  isIncluded: boolean,
): FormDraft =>
  changeReference(draft, blockCode, ({ optionalOff = [], ...block }) => {
    const off = optionalOff.filter(code => code !== member);
    const next = isIncluded ? off : [...off, member];
    return next.length > 0 ? { ...block, optionalOff: next } : block;
  });

export const upgradeBlock = (draft: FormDraft, { code, version, fields }: StandardBlockTemplate): FormDraft =>
  changeReference(draft, code, ({ optionalOff, ...block }) => {
    const known = optionalOff?.filter(off => fields.some(field => field.code === off));
    return { ...block, version, ...(known?.length && { optionalOff: known }) };
  });

export interface BlockUpgrade {
  block: StandardBlockTemplate;
  code: string;
  name: string;
  from: number;
  to: number;
  /** The version that the form has is used for nothing new. */
  retired: boolean;
  added: string[];
  removed: string[];
  changed: string[];
}

const COMPARED = [
  'label',
  'type',
  'required',
  'options',
  'conditional',
  'validation',
  'columns',
  'lookup',
] as const;
const asCompared = (field: FormField) =>
  JSON.stringify(COMPARED.map(name => (name === 'required' ? Boolean(field.required) : field[name])));

/** Blocks of a form that exist in a newer version, and what that would change. */
export function blockUpgrades(draft: FormDraft, templates: readonly StandardBlockTemplate[]): BlockUpgrade[] {
  return (draft.blocks ?? []).flatMap(({ code, version }) => {
    const block = templates.find(each => each.code === code);
    const old = block?.previousVersions?.find(each => each.version === version);
    if (!block || !old || block.version === version) return [];
    const before = new Map(old.fields.map(field => [field.code, field]));
    const now = new Set(block.fields.map(field => field.code));
    const labels = (fields: readonly FormField[]) => fields.map(({ label }) => label);
    return [
      {
        block,
        code,
        name: block.name,
        from: version,
        to: block.version,
        retired: old.retired === true,
        added: labels(block.fields.filter(field => !before.has(field.code))),
        removed: labels(old.fields.filter(field => !now.has(field.code))),
        changed: labels(
          block.fields.filter(field => {
            const former = before.get(field.code);
            return former !== undefined && asCompared(former) !== asCompared(field);
          }),
        ),
      },
    ];
  });
}

export interface PlacedHints {
  /** By the code of the block: the places that ask for it. */
  required: Record<string, string[]>;
  suggested: Record<string, string[]>;
  offered: Record<string, string[]>;
}

/** Which blocks the places of a form call for. */
export function placementBlockHints(
  { placements }: Pick<FormDraft, 'placements'>,
  hints: Readonly<Record<string, BlockHints>> = {},
  labelOf: (touchpoint: string) => string = touchpoint => touchpoint,
): PlacedHints {
  const found: PlacedHints = { required: {}, suggested: {}, offered: {} };
  for (const { touchpoint } of placements) {
    const here = Object.hasOwn(hints, touchpoint) ? hints[touchpoint]! : {};
    for (const kind of ['required', 'suggested', 'offered'] as const)
      for (const code of here[kind] ?? []) {
        const places = found[kind][code] ?? [];
        if (!places.includes(labelOf(touchpoint))) found[kind][code] = [...places, labelOf(touchpoint)];
      }
  }
  return found;
}
