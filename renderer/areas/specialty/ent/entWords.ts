import { vocabulary } from '#ui/badges/vocabulary';

/** How well an ear hears; the server grades it. */
export const HEARING_GRADE_LABELS = vocabulary({
  normal: ['Normal', 'good'],
  mild: ['Mild', 'warning'],
  moderate: ['Moderate', 'warning'],
  moderately_severe: ['Moderately severe', 'urgent'],
  severe: ['Severe', 'urgent'],
  profound: ['Profound', 'urgent'],
});

export const HEARING_LOSS_TYPE_LABELS = vocabulary({
  conductive: ['Conductive'],
  sensorineural: ['Sensorineural'],
  mixed: ['Mixed'],
});

export const TYMPANOGRAM_TYPE_LABELS = vocabulary({
  A: ['Type A'],
  As: ['Type As, stiff'],
  Ad: ['Type Ad, floppy'],
  B: ['Type B, flat'],
  C: ['Type C, low pressure'],
});

export const AUDIOGRAM_LEGEND =
  '○ right air · × left air · < right bone · > left bone · dashed green = 20 dB (normal limit)';
export const TYMPANOGRAM_LEGEND = 'red = right · blue = left · shaded box = normal range';

/** Days within which the clinic operates, where its server names no others. */
export const ENT_URGENCY_TARGET_DAYS: Readonly<Record<string, number>> = {
  emergency: 1,
  urgent: 14,
  soon: 60,
  routine: 180,
};
