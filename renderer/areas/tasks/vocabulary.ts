import { capital } from '#core/kit/words';
import { vocabulary } from '#ui/badges/vocabulary';

/** "normal" is an older word for medium. Only what presses has a colour, or nobody sees it. */
export const TASK_PRIORITIES = vocabulary({
  low: ['Low', 'neutral'],
  medium: ['Med', 'neutral'],
  normal: ['Med', 'neutral'],
  high: ['High', 'urgent'],
  urgent: ['Urgent'],
  stat: ['STAT'],
});

/** The priorities that can be chosen. */
export const PRIORITY_OPTIONS = ['low', 'medium', 'high', 'urgent'].map(value => ({
  value,
  label: value === 'medium' ? 'Medium' : TASK_PRIORITIES.label(value),
}));

/** How a task's priority is called and coloured; one that nobody knows counts as medium. */
export const taskPriority = (priority: unknown): string => {
  const name = String(priority ?? '').toLowerCase();
  return TASK_PRIORITIES.has(name) ? name : 'medium';
};

export const TASK_STATUSES = vocabulary({
  pending: ['Pending'],
  acknowledged: ['Acknowledged'],
  in_progress: ['In progress'],
  on_hold: ['On hold'],
  missed: ['Missed'],
  declined: ['Declined'],
  skipped: ['Skipped'],
  noted: ['Noted', 'neutral'],
  completed: ['Completed'],
  cancelled: ['Cancelled'],
});

export const TASK_TYPES = vocabulary({
  medication: ['Medication'],
  vitals: ['Vital signs'],
  iv_update: ['IV fluids'],
  hygiene: ['Hygiene'],
  wound_care: ['Wound care'],
  lab_sample: ['Lab sample'],
  imaging: ['Imaging'],
  rounding: ['Rounding'],
  discharge: ['Discharge'],
  custom: ['Other'],
});

/** A type in words, also one that somebody typed. */
export function taskTypeLabel(type: unknown): string {
  const text = String(type ?? '').trim();
  if (TASK_TYPES.has(text)) return TASK_TYPES.label(text);
  const words = text.replace(/[_-]+/g, ' ');
  return capital(words);
}

const SHIFTS = vocabulary({ morning: ['Morning'], afternoon: ['Afternoon'], night: ['Night'] });
export const SHIFT_OPTIONS = SHIFTS.options;
export const shiftLabel = (shiftType: unknown): string => {
  const label = SHIFTS.label(String(shiftType ?? '').toLowerCase());
  return capital(label);
};
