import { scoreText, scoreTime } from '#core/clinical/earlyWarning';
import { isRecord } from '#core/kit/answers';
import type { HandoverAutoSummary } from '../services/handoverService';

export interface SuggestedSummary {
  text: string;
  /** Written by the server's assistant, and to be read with care. */
  ai: boolean;
}

/** What the server proposes to hand over; nothing when it says nothing of the patient. */
export function suggestedSummary(answer: HandoverAutoSummary | string): SuggestedSummary | undefined {
  if (!isRecord(answer)) return answer.trim() ? { text: answer.trim(), ai: false } : undefined;
  const { aiNarrative, news2, outstandingTasks = [], medications = [] } = answer as HandoverAutoSummary;
  if (aiNarrative) return { text: aiNarrative, ai: true };
  const titles = outstandingTasks.flatMap(({ title }) => title || []);
  const medicines = medications
    .slice(0, 3)
    .map(
      ({ medicationDisplay, status }) =>
        `${medicationDisplay ?? 'Medication'}${status ? ` (${status})` : ''}`,
    );
  const score = news2?.score;
  const lines = [
    score !== undefined &&
      score !== null &&
      `NEWS2: ${scoreText({ ...news2, score })}${scoreTime(news2 ?? {})}${news2?.riskLevel ? ` (${news2.riskLevel} risk)` : ''}`,
    titles.length > 0 && `Outstanding tasks: ${titles.join(', ')}`,
    medicines.length > 0 && `Recent medications: ${medicines.join(', ')}`,
  ].filter(Boolean);
  return lines.length > 0 ? { text: lines.join('\n'), ai: false } : undefined;
}
