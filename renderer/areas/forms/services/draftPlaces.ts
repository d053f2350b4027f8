/*
 * Edits a form draft's placements, request target and department restriction, and puts follow-up
 * rules and audiences into words. The edits never change the draft they are given: they return a
 * copy, and those of placements go through `withPlaces`. A placement is addressed by its position
 * in the list, so an index taken before a removal may point at another place afterwards. Settings
 * without content are mostly left out instead of being stored empty, which lets the describing
 * functions treat a missing key as "no limit".
 */
import { counted } from '#core/display/counts';
import { FOLLOW_UP_TYPES, wordFor } from './builderWords';
import type { FollowUpRule, FormAudience, FormDraft, FormPlacement } from './formPlaces';

/** A point of care at which forms may be placed. */
export interface BuilderTouchpoint {
  code: string;
  label: string;
  /** The group in which it is offered. */
  module: string;
  /**
   * `addPlacement` and `changeTouchpoint` write `departmentIds` only where this is true.
   */
  departmentScoped: boolean;
  allowed: boolean;
  /** Why it is not allowed. */
  reason?: string;
  onScreen: boolean;
  defaultRoles: readonly string[];
}

const withPlaces = (draft: FormDraft, placements: readonly FormPlacement[]): FormDraft => ({
  ...draft,
  placements,
});

type Point = Pick<BuilderTouchpoint, 'code' | 'departmentScoped'>;

/** Optional and without limit; `ownDepartment` is that of a department which builds for itself. */
export const addPlacement = (draft: FormDraft, point: Point, ownDepartment?: string): FormDraft =>
  withPlaces(draft, [
    ...draft.placements,
    {
      touchpoint: point.code,
      requirement: 'optional',
      frequency: 'unlimited',
      ...(ownDepartment && point.departmentScoped && { departmentIds: [ownDepartment] }),
    },
  ]);

/**
 * Zero, null and the empty string count as values, so a lowest age of 0 months survives.
 */
const isEmptyValue = (value: unknown) =>
  value === undefined || value === false || (Array.isArray(value) && value.length === 0);

/**
 * `{ sex: [], ageMinMonths: 0, pregnant: false }` becomes `{ ageMinMonths: 0 }`.
 */
const compact = <Record extends object>(record: Record): Record =>
  Object.fromEntries(Object.entries(record).filter(([, value]) => !isEmptyValue(value))) as Record;

/**
 * Lays the patch over one place; an index outside the list changes nothing. The merge is shallow:
 * an audience in the patch replaces the former one whole, so callers pass all of it.
 */
export function changePlacement(draft: FormDraft, index: number, patch: Partial<FormPlacement>): FormDraft {
  return withPlaces(
    draft,
    draft.placements.map((place, at) => {
      if (at !== index) return place;
      // Both are taken out after the merge and put back only with content, so a patch of `actions:
      // []` or an audience of empty lists removes the key.
      const { audience, actions, ...next } = { ...place, ...patch };
      const isFor = audience && compact(audience);
      return {
        ...next,
        ...(isFor && Object.keys(isFor).length > 0 && { audience: isFor }),
        ...(actions?.length && { actions }),
      };
    }),
  );
}

/** Keeps for whom, how often and how strongly; departments and follow-ups only where the new point has any. */
export function changeTouchpoint(draft: FormDraft, index: number, point: Point): FormDraft {
  return withPlaces(
    draft,
    draft.placements.map((place, at) => {
      if (at !== index) return place;
      // The moved place loses its `placementId`, even if the new point has the same code. The
      // other three return only under their conditions below; a tab means something at
      // `department.workspace` alone.
      const { workspaceTab, departmentIds, actions, placementId: _, ...kept } = place;
      return {
        ...kept,
        touchpoint: point.code,
        ...(point.departmentScoped && departmentIds && { departmentIds }),
        ...(point.departmentScoped && actions && { actions }),
        ...(point.code === 'department.workspace' && workspaceTab && { workspaceTab }),
      };
    }),
  );
}

export const removePlacement = (draft: FormDraft, index: number): FormDraft =>
  withPlaces(
    draft,
    draft.placements.filter((_, at) => at !== index),
  );

export function setRequestTo(draft: FormDraft, requestTo: FormDraft['requestTo']): FormDraft {
  const { requestTo: _, ...without } = draft;
  return requestTo ? { ...without, requestTo } : without;
}

export function setRestriction(
  draft: FormDraft,
  change: { toDepartment?: boolean; sharing?: boolean },
): FormDraft {
  // Both flags are taken out first, so that a lifted one leaves no `false` behind.
  const { restrictedToDepartment, restrictedSharing, ...without } = draft;
  // `===` binds tighter than `??`: a change that says nothing falls back to what the draft had.
  const isKept = change.toDepartment ?? restrictedToDepartment === true;
  const isShared = change.sharing ?? restrictedSharing === true;
  // Sharing depends on the restriction and goes with it: `{ sharing: true }` on an unrestricted
  // draft leaves both out.
  if (!isKept) return without;
  return { ...without, restrictedToDepartment: true, ...(isShared && { restrictedSharing: true }) };
}

/** Entries can be kept inside one department only where each place names exactly one. */
export const placesWithoutOneDepartment = ({ restrictedToDepartment, placements }: FormDraft): number[] =>
  restrictedToDepartment
    ? placements.flatMap(({ departmentIds = [] }, index) => (departmentIds.length === 1 ? [] : [index]))
    : [];

// --- follow-ups ---

export const MOST_FOLLOW_UPS = 5;

/**
 * Takes the first free key: with `follow_up` and `follow_up_3` in use it is `follow_up_2`. The
 * condition starts empty and has to be filled in.
 */
export function newFollowUp(rules: readonly FollowUpRule[]): FollowUpRule {
  const taken = new Set(rules.map(({ key }) => key));
  let key = 'follow_up';
  for (let number = 2; taken.has(key); number += 1) key = `follow_up_${number}`;
  return { key, when: '', title: 'Follow-up', type: 'visit', dueInDays: 7 };
}

/**
 * The defaults are those of `newFollowUp`. An empty title gives way to the word for the type, an
 * empty condition to "…".
 */
export function describeFollowUpRule(
  { title, type = 'visit', dueInDays = 7, preset, when }: FollowUpRule,
  memberRole: (code: string) => string = code => code,
): string {
  const what = title || wordFor(FOLLOW_UP_TYPES, type);
  const days = counted(dueInDays, 'day');
  return `${what} in ${days}${preset ? ` for ${memberRole(preset)}` : ''}, when ${when || '…'}`;
}

// --- for whom ---

const ageText = (months: number) => (months % 12 === 0 ? `${months / 12} y` : `${months} mo`);

/**
 * Whole years are shown as years, so 216 months read "18 y" but 18 months "18 mo". Without limits
 * the text is empty and `describeAudience` drops it.
 */
function agesText(min?: number, max?: number): string {
  if (min !== undefined && max !== undefined) return `${ageText(min)}–${ageText(max)}`;
  if (min !== undefined) return `${ageText(min)} and older`;
  return max === undefined ? '' : `up to ${ageText(max)}`;
}

/** "Female, 18 y and older, IPD"; "All patients" where it leaves nobody out. */
export function describeAudience(audience: FormAudience | undefined): string {
  const { sex = [], ageMinMonths, ageMaxMonths, pregnant, encounterTypes = [] } = audience ?? {};
  const parts = [
    sex.length === 1 && (sex[0] === 'female' ? 'Female' : 'Male'),
    agesText(ageMinMonths, ageMaxMonths),
    pregnant && 'pregnant',
    encounterTypes.join('/'),
  ];
  // Parts that are false, undefined or empty fall out here; no sex, or more than one, limits
  // nobody and so is not named.
  return parts.filter(Boolean).join(', ') || 'All patients';
}
