import type { Fields } from '#core/kit/answers';

export const SHARING_PRESETS = [
  {
    key: 'minimum',
    label: 'Minimum',
    help: 'Safety summary only (allergies, active problems and medicines, blood group).',
  },
  {
    key: 'episode',
    label: 'This episode',
    help: 'The last 30 days of visits, admissions, results, medicines and documents.',
  },
  { key: 'recent', label: 'Recent', help: 'Everything from the last 12 months.' },
  { key: 'full', label: 'Full (this facility)', help: 'Everything this facility holds, all dates.' },
  { key: 'custom', label: 'Custom', help: 'Choose the sections and the start date yourself.' },
] as const;

/** From the least to the most that is shared; a custom choice has no rank. */
export const PRESET_ORDER: Readonly<Record<string, number | undefined>> = {
  minimum: 0,
  episode: 1,
  recent: 2,
  full: 3,
};

/** In the order in which they are shown. */
export const SHARED_HISTORY_SECTIONS: Readonly<Record<string, string>> = {
  safety_summary: 'Safety summary',
  encounters: 'Visits',
  admissions: 'Admissions',
  medications: 'Past medicines',
  labs: 'Lab results',
  imaging: 'Imaging',
  procedures: 'Procedures',
  vitals: 'Vital signs',
  immunizations: 'Immunisations',
  maternal: 'Pregnancy / ANC',
  documents: 'Documents',
  clinical_forms: 'Clinical forms',
  department_records: 'Programme records',
  body_maps: 'Body maps',
};

/** They go with no preset, only where somebody ticks them. */
export const PRESET_EXCLUDED_SECTIONS: readonly string[] = ['body_maps'];

/** How much of a patient's history goes along, as a screen edits it. */
export interface HistoryScope {
  preset: string;
  bodyMaps?: boolean;
  /** Only of a custom choice. */
  sections?: string[];
  window?: { from?: string | null; to?: string | null };
  includeSensitive?: string[];
  /** New results follow until the referral closes. */
  liveUpdates?: boolean;
  /** The receiving facility may pass the records on. */
  onwardSharing?: boolean;
}

/** The same as the server takes it. */
export interface HistoryScopePayload {
  preset: string;
  sections?: string[];
  window?: { from: string | null; to: string | null };
  includeSensitive?: string[];
  liveUpdates?: boolean;
  onwardSharing?: true;
}

export interface SafetySummary {
  bloodGroup?: string;
  allergies?: Fields[];
  activeProblems?: Fields[];
  activeMedications?: Fields[];
}

/** The shared record itself; a section that was not shared is absent. */
export interface SharedHistorySnapshot extends Fields {
  patient?: { id?: string };
  sections?: Readonly<Record<string, unknown>> & { safety_summary?: SafetySummary };
  /** The sending facility's policy kept something back. */
  withheld?: boolean;
}

const isPicked = (section: string) => !PRESET_EXCLUDED_SECTIONS.includes(section);

export function includesBodyMaps(scope: HistoryScope | null | undefined): boolean {
  if (!scope) return false;
  return scope.bodyMaps ?? scope.sections?.includes('body_maps') ?? false;
}

/** Another preset, with everything kept of the earlier choice that still makes sense. */
export function buildHistoryScope(preset: string, earlier?: HistoryScope | null): HistoryScope {
  return {
    preset,
    bodyMaps: includesBodyMaps(earlier),
    ...(preset === 'custom' && {
      sections: earlier?.sections?.length
        ? earlier.sections.filter(isPicked)
        : ['safety_summary', 'encounters', 'labs'],
      window: earlier?.window ?? { from: null, to: null },
    }),
    includeSensitive: earlier?.includeSensitive ?? [],
    liveUpdates: preset !== 'minimum' && (earlier?.liveUpdates ?? true),
    onwardSharing: earlier?.onwardSharing ?? false,
  };
}

export function toHistoryScopePayload(scope: HistoryScope): HistoryScopePayload;
export function toHistoryScopePayload(scope?: HistoryScope | null): HistoryScopePayload | undefined;
export function toHistoryScopePayload(scope?: HistoryScope | null): HistoryScopePayload | undefined {
  if (!scope) return undefined;
  const { preset, window, includeSensitive, liveUpdates, onwardSharing } = scope;
  const isCustom = preset === 'custom';
  const picked = isCustom ? (scope.sections ?? ['safety_summary']).filter(isPicked) : [];
  const sections = includesBodyMaps(scope) ? [...picked, 'body_maps'] : picked;
  return {
    preset,
    ...((isCustom || sections.length > 0) && { sections }),
    ...(isCustom && { window: { from: window?.from ?? null, to: window?.to ?? null } }),
    ...(includeSensitive?.length && { includeSensitive }),
    ...(liveUpdates !== undefined && { liveUpdates }),
    ...(onwardSharing && { onwardSharing }),
  };
}

/** Whether the first preset shares more than the second; a custom choice can't be compared. */
export function isWiderPreset(one: string | undefined, other: string | undefined): boolean {
  const [first, second] = [one, other].map(preset => PRESET_ORDER[preset ?? '']);
  return first !== undefined && second !== undefined && first > second;
}

export const presetLabel = (preset: string | undefined): string =>
  SHARING_PRESETS.find(each => each.key === preset)?.label ?? preset ?? '';

export const sharedSectionLabel = (section: string): string => SHARED_HISTORY_SECTIONS[section] ?? section;

/** A list without the value where it held it, else with it. */
export const toggleListValue = (list: readonly string[] | undefined, value: string): string[] =>
  list?.includes(value) ? list.filter(each => each !== value) : [...(list ?? []), value];

const countOf = (value: unknown): number => (Array.isArray(value) ? value.length : 0);

/** The sections that were shared, each with how much is in it. */
export function summarizeSharedSections({ sections = {} }: SharedHistorySnapshot) {
  return Object.keys(SHARED_HISTORY_SECTIONS)
    .filter(key => sections[key] !== undefined && sections[key] !== null)
    .map(key => {
      const { allergies, activeProblems, activeMedications } = sections.safety_summary ?? {};
      const count =
        key === 'safety_summary'
          ? countOf(allergies) + countOf(activeProblems) + countOf(activeMedications)
          : countOf(sections[key]);
      return { key, label: sharedSectionLabel(key), count };
    });
}
