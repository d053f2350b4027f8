import { counted } from '#core/display/counts';
import { formatOpsDay, formatOpsTime } from '#core/display/facilityTime';
import { childAge, foodAllergies, foodForAge, mealOfLine } from '../services/bedMeal';
import type { WardBedLine } from '../services/cateringRecords';
import { mealWord } from '../services/cateringWords';
import { UNHEARD } from '../shared/pausedFast';

export interface AttentionItem {
  /** Unique on the page. */
  key: string;
  tone: 'critical' | 'warning' | 'info';
  /** In bold before the text: the bed. */
  lead: string;
  text: string;
  line: WardBedLine;
  /** The word on its button, and what the form opens for. */
  action?: 'Set fasting' | 'Confirm diet' | 'Restart the diet';
}

const HOUR = 3_600_000;
/** So long nobody fasts for a test: somebody may have forgotten to give the next tray. */
const LONG_HOURS = 8;

const hoursSince = (from: string, now: number) => Math.floor((now - Date.parse(from)) / HOUR);

/**
 * A fast that only a nurse ends, and that nothing speaks for any more: the operation is over, called off or far away, or
 * it has lasted longer than any test. Without a beginning nobody knows how long: it has no hours.
 */
function forgottenFast(
  line: WardBedLine,
  now: number,
  inWords: (moment: string) => string,
): { hours?: number; why: string } | undefined {
  const { fasting, fastingFrom, fastingUntil, fastingUntilMode, theatre } = line;
  if (!fasting || fastingUntil || Date.parse(fastingFrom) > now) return undefined;
  const hours = fastingFrom ? hoursSince(fastingFrom, now) : undefined;
  const endedAt = theatre?.endedAt ?? '';
  if (endedAt && !(Date.parse(endedAt) <= Date.parse(fastingFrom)))
    return { hours, why: `The operation was over ${inWords(endedAt)}.` };
  const ahead = endedAt ? '' : (theatre?.at ?? '');
  if (!ahead && fastingUntilMode === 'after_theatre')
    return { hours, why: 'No operation is planned any more.' };
  if (hours !== undefined && hours < LONG_HOURS) return undefined;
  if (!ahead) return { hours, why: 'Only a nurse ends this fast.' };
  const isNear = Math.abs(Date.parse(ahead) - now) <= LONG_HOURS * HOUR;
  return isNear ? undefined : { hours, why: `The operation is planned for ${inWords(ahead)}.` };
}

const UNCONFIRMED = {
  milk: 'Milk only, no tray,',
  soft: 'Light or soft is used',
  normal: 'Normal is used',
} as const;

/** What somebody on the ward has to look at, for the meal that is shown. */
export function wardAttentionItems(
  lines: readonly WardBedLine[],
  meal: string,
  { zone, now }: { zone?: string; now: number },
): AttentionItem[] {
  const moment = (text: string) =>
    `${formatOpsDay(text, zone).replaceAll(' ', '\u00a0')}, ${formatOpsTime(text, zone)}`;
  return lines.flatMap(line => {
    const { patientId, patientName, bedLabel, allergies, theatre } = line;
    const items: AttentionItem[] = [];
    const add = (key: string, item: Omit<AttentionItem, 'key' | 'line'>) =>
      items.push({ key: `${key} ${patientId}`, line, ...item });
    const { serve, without } = mealOfLine(line, meal);
    const check = line.checks.find(each => each.meal === meal);

    const forgotten = forgottenFast(line, now, moment);
    if (forgotten) {
      const { hours, why } = forgotten;
      const long =
        hours === undefined
          ? 'fasts, nobody knows since when,'
          : `has fasted for ${hours === 0 ? 'less than an hour' : counted(hours, 'hour')}`;
      add('f', {
        tone: 'critical',
        lead: `${bedLabel}, ${patientName}`,
        action: 'Restart the diet',
        text: ` ${long} and gets no ${mealWord(meal)}. ${why}`,
      });
    }
    if (serve === 'safe') {
      const what = without.join(', ').toLowerCase();
      add('c', {
        tone: 'critical',
        lead: `${bedLabel}:`,
        text: ` ${what} allergy and ${mealWord(meal)} has ${check?.dish.toLowerCase() || what}. Catering is sending a safe meal. Check the tray on arrival.`,
      });
    } else if (serve === 'check')
      add('k', {
        tone: 'warning',
        lead: `${bedLabel}:`,
        text: ` allergy written as “${allergies.join(', ')}”. Check ${check?.dish || 'the tray'} is safe before serving.`,
      });
    else if (serve === 'unchecked')
      add('n', {
        tone: 'warning',
        lead: `${bedLabel}:`,
        text: ` ${foodAllergies(allergies).join(', ').toLowerCase()} allergy, and the menu does not say what ${mealWord(meal)} holds. Ask the kitchen before serving.`,
      });
    if (line.isUnsent)
      add('p', {
        tone: 'critical',
        lead: `${bedLabel}, ${patientName}:`,
        text: ` diet and fasting changed on this computer only. ${UNHEARD}`,
      });
    if (line.isHardlyAwake)
      add('a', {
        tone: 'critical',
        lead: `${bedLabel}, ${patientName}:`,
        action: 'Set fasting',
        text: ' hardly awake when last seen. Nothing by mouth before somebody has looked whether they can swallow.',
      });
    if (line.theatreNeedsFasting && theatre)
      add('t', {
        tone: 'info',
        lead: bedLabel,
        action: 'Set fasting',
        text: ` is booked for theatre ${moment(theatre.at)}. Set fasting if the patient should not eat.`,
      });
    if (!line.dietConfirmed)
      add('u', {
        tone: 'warning',
        action: 'Confirm diet',
        lead: `${[bedLabel, patientName, childAge(line.dateOfBirth, now)].filter(Boolean).join(', ')}:`,
        text: ` diet not confirmed. ${UNCONFIRMED[foodForAge(line.dateOfBirth)]} until you confirm.`,
      });
    return items;
  });
}

/** Whoever may be harmed comes first. */
const TONES: readonly AttentionItem['tone'][] = ['critical', 'info', 'warning'];
export const gravestFirst = (items: readonly AttentionItem[]): AttentionItem[] =>
  [...items].sort((a, b) => TONES.indexOf(a.tone) - TONES.indexOf(b.tone));
