import type { LibraryRow } from '../services/formGovernance';

/** How a template is offered at a tier. "-" is the hyphen, not the dash of the level policy. */
export const LIBRARY_TIER_MARKS = [
  { value: 'I', label: 'Suggested' },
  { value: 'O', label: 'Available' },
  { value: '-', label: 'Not offered' },
] as const;

export const EVERYWHERE = 'IIIIIII';

export const withMark = (tiers: string, index: number, mark: string): string =>
  tiers.slice(0, index) + mark + tiers.slice(index + 1);

/** Codes as they are typed: separated by commas or blanks, in any case. */
export const typedCodes = (text: string): string[] =>
  text
    .toUpperCase()
    .split(/[\s,]+/)
    .filter(Boolean);

/** "LIB_PAIN · v2 · unpublished changes" */
export const templateLine = ({ formCode, currentVersion, hasUnpublishedChanges }: LibraryRow): string =>
  [
    formCode,
    currentVersion !== undefined && `v${currentVersion}`,
    currentVersion !== undefined && hasUnpublishedChanges && 'unpublished changes',
  ]
    .filter(Boolean)
    .join(' · ');

interface StarterOutcome {
  installed: number;
  skipped: number;
  failed: readonly string[];
}
export function starterText({ installed, skipped, failed }: StarterOutcome): string {
  const said = `Starter library: ${installed} installed, ${skipped} already there`;
  return failed.length > 0
    ? `${said}, ${failed.length} could not be published (${failed.join(', ')}).`
    : `${said}.`;
}
