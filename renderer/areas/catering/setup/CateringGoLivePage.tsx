/*
 * Lists the set-up steps that the boot data names, except the final one, which gets a button and a
 * question of its own. A step can be opened on its page or, where there is a stored section to
 * send, accepted as it stands. Accepting and going live both write through cateringService and
 * then reload the boot data, from which the list is drawn.
 */
import { counted } from '#core/display/counts';
import { GoLiveSteps } from '#ui/settings/GoLiveSteps';
import type { ScreenProps } from '#ui/shell/screen';
import { cateringService } from '../services/cateringService';
import { useKitchen } from '../shared/kitchen';
import { CATERING_SETUP_STEPS, LIVE_STEP } from './setupForm';

/** A few steps before the wards use the kitchen's screens. */
export function CateringGoLivePage({ onNavigate }: ScreenProps) {
  const { boot, settings, reloadBoot } = useKitchen();
  // Only the question before going live shows this count; it is 0 while there is no boot data.
  const served = (boot?.wards ?? []).filter(ward => ward.served).length;
  /** Accepts what is filled in already, by saving it unchanged. */
  const asIs: Readonly<Record<string, object>> = {
    meals: { mealTimes: settings.mealTimes },
    diets: { specialDiets: settings.specialDiets },
    wards: { excludedWardIds: settings.excludedWardIds },
  };
  return (
    <GoLiveSteps
      title="Set up catering"
      detail="A few steps before the wards start using Ward Meals. You can come back to any of them in Settings."
      until="Nothing is sent to the wards until you choose Go live."
      steps={(boot?.steps ?? [])
        .filter(({ key }) => key !== LIVE_STEP)
        .map(({ key, done }) => {
          // A key without an entry in the table is shown as its own title and, having no `to`,
          // gets no onOpen.
          const { to, ...words } = CATERING_SETUP_STEPS[key] ?? { title: key, to: undefined };
          return {
            key,
            done,
            ...words,
            ...(to && {
              onOpen: () =>
                to === 'settings' ? onNavigate('settings', { tab: 'catering' }) : onNavigate('menu'),
            }),
            ...(asIs[key] && {
              onAsIs: async () => {
                // Only the section of this step is sent: for `meals` the meal times and nothing
                // else.
                await cateringService.updateSettings({ ...asIs[key] });
                await reloadBoot();
              },
            }),
          };
        })}
      live={{
        title: 'Go live',
        text: 'Ward Meals opens for the nurses of the wards that you serve.',
        question: {
          title: 'Open Ward Meals on the wards?',
          message: `Nurses of ${counted(served, 'ward')} then sign their lists every day, and the kitchen cooks by what they say. This can't be undone here.`,
          confirmLabel: 'Go live',
        },
        go: async () => {
          // The reload waits for the server's answer, so that it reads the state after going live;
          // if the call fails, nothing is reloaded.
          await cateringService.goLive();
          await reloadBoot();
        },
      }}
    />
  );
}
