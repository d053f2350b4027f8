import { useLoaded } from '#ui/data/useLoaded';
import type { ScreenProps } from '#ui/shell/screen';
import { maintenanceService } from '../services/maintenanceService';
import { GoLiveSetupPage } from '../setup/GoLiveSetupPage';
import { useWorkshop } from '../shared/workshop';
import { SupervisorHomePage } from './SupervisorHomePage';
import { TechnicianJobsPage } from './TechnicianJobsPage';

/** Where the workshop's people begin: a supervisor whose workshop is not live yet sets it up first. */
export function MaintenanceHomePage(props: ScreenProps) {
  const { isSupervisor, settings } = useWorkshop();
  // The store is needed where the line is down: this device keeps a copy of it from the beginning.
  useLoaded({ load: maintenanceService.parts, every: 0 });
  if (!isSupervisor) return <TechnicianJobsPage {...props} />;
  return settings.liveAt ? <SupervisorHomePage {...props} /> : <GoLiveSetupPage {...props} />;
}
