import { listen } from '#core/events/windowEvents';
import { provideResearchContext } from '#ui/shell/shellSlots';
import { researchContext } from './services/researchContext';

let isActive = false;

/** What is known by now, for places that can't wait for an answer. */
export const isResearchActive = (): boolean => isActive;

async function look(): Promise<void> {
  const { active } = await researchContext();
  // Frames are told by the very event that leads here, so only of what is new.
  if (active === isActive) return;
  isActive = active;
  provideResearchContext(active);
}

/** Tells the frames of every dashboard whether this facility takes part in studies. */
export function followResearch(): void {
  void look();
  listen('velto:features-changed', () => void look());
}
