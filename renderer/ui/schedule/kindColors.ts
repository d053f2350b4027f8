/**
 * What kind of thing takes place has one colour in all calendars. None is red, orange, yellow or green, which say how
 * something is, but for what cannot wait; the sky blue of shifts is left to them.
 */
const KINDS: Readonly<Record<string, string>> = {
  '#2563EB':
    'default, task, consultation, follow_up, walk_in, visit, counseling, surgery_review, appointment, lab_request',
  '#0D9488': 'lab_work, lab_sample, imaging, qc_check, stock_take',
  '#7C3AED': 'procedure, surgery, cd_count',
  '#C026D3': 'vaccination, screening, delivery, sample_pickup',
  '#475569':
    'ward_round, rounding, mdt_meeting, team_meeting, video_meeting, on_call, training, discharge, maintenance',
  '#DC2626': 'stat_request',
};

const COLORS = new Map(
  Object.entries(KINDS).flatMap(([color, kinds]) => kinds.split(', ').map(kind => [kind, color] as const)),
);
/** For kinds that nobody knows, so that several of them can be told apart. */
const OTHERS = ['#2563EB', '#0D9488', '#7C3AED'];

export const kindColor = (kind: string, at = 0): string =>
  COLORS.get(kind.toLowerCase()) ?? OTHERS[at % OTHERS.length]!;
