import type { ScreenProps } from '#ui/shell/screen';
import { CateringGoLivePage } from '../setup/CateringGoLivePage';
import { useKitchen } from '../shared/kitchen';
import { CateringTodayPage } from './CateringTodayPage';

/** Where the kitchen's people begin: a supervisor whose kitchen is not live yet sets it up first. */
export function CateringHome(props: ScreenProps) {
  const { isSupervisor, settings } = useKitchen();
  return isSupervisor && !settings.liveAt ? (
    <CateringGoLivePage {...props} />
  ) : (
    <CateringTodayPage {...props} />
  );
}
