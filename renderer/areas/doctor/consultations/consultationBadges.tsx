/*
 * Turns raw status and urgency values into coloured tags. Each component accepts an unknown value,
 * narrows it with its function from the vocabulary, and uses the resulting key to find the label,
 * so callers can pass a record's field as it came.
 */
import { Tag } from '#ui/badges/Tag';
import { usualColor } from '#ui/badges/usualColors';
import {
  CONSULTATION_FORM_STATUSES,
  CONSULTATION_STATUSES,
  CONSULTATION_URGENCIES,
  consultationFormStatusOf,
  consultationStatusOf,
  consultationUrgencyOf,
} from '../vocabulary';

/** The open states carry a dot. */
export function ConsultationStatus({ of }: { of: unknown }) {
  const status = consultationStatusOf(of);
  // The colour goes by the label, not the key, so rewording a label can change it; without a usual
  // colour it is "info".
  const { label, dot } = CONSULTATION_STATUSES[status];
  return (
    <Tag color={usualColor(label) ?? 'info'}>
      {dot && '● '}
      {label}
    </Tag>
  );
}

/**
 * Looked up without a fallback, so a new urgency needs its colour here.
 */
const URGENCY_COLORS = { emergency: 'critical', urgent: 'urgent', routine: 'neutral' } as const;

export function ConsultationUrgency({ of }: { of: unknown }) {
  const urgency = consultationUrgencyOf(of);
  return <Tag color={URGENCY_COLORS[urgency]}>{CONSULTATION_URGENCIES[urgency].label}</Tag>;
}

const FORM_COLORS = {
  not_started: 'neutral',
  in_progress: 'info',
  completed: 'good',
  signed: 'good',
} as const;

export function ConsultationFormStatus({ of }: { of: unknown }) {
  const status = consultationFormStatusOf(of);
  const { mark, label } = CONSULTATION_FORM_STATUSES[status];
  return (
    <Tag color={FORM_COLORS[status]}>
      {mark} {label}
    </Tag>
  );
}
