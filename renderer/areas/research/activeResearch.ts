import { listen } from '#core/events/windowEvents';
import { provideResearchContext } from '#ui/shell/shellSlots';
import { answeredContext } from './services/researchContext';

async function look(): Promise<void> {
  const answer = await answeredContext();
  if (answer) provideResearchContext(answer.active);
}

/** Tells the frames of every dashboard whether this facility takes part in studies. */
export function followResearch(): void {
  void look();
  listen('velto:features-changed', () => void look());
}
