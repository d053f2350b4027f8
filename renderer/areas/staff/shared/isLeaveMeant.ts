import type { Prompt, Question } from '#ui/dialogs/usePrompt';
import { emptyShifts } from '../roster/leaveRules';
import { rosterService } from '../services/rosterService';

interface Days {
  staffId: string;
  startDate: string;
  endDate: string;
}

/** Looks at the shifts once more, since a colleague may have been granted leave a moment ago, and asks before one is left empty. */
export async function isLeaveMeant(
  prompt: Prompt,
  { staffId, startDate, endDate }: Days,
  question: Pick<Question, 'title' | 'confirmLabel'>,
): Promise<boolean> {
  const days = { staffId, startDate, endDate: endDate || startDate };
  const impact = await rosterService.previewLeaveImpact(days).catch(() => undefined);
  const empty = impact ? emptyShifts(impact) : [];
  if (impact && empty.length === 0) return true;
  return prompt.confirm({
    ...question,
    message: impact
      ? `These shifts would have nobody: ${empty.join('; ')}.`
      : 'What this does to the shifts could not be checked: one of them may have nobody then.',
    danger: true,
  });
}
