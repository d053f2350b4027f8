import { maintenanceService } from '#areas/maintenance/services/maintenanceService';
import { MaintenanceStart } from '#areas/maintenance/shared/workshop';
import { ServiceDashboard } from '../ServiceDashboard';
import { maintenanceEntries, maintenanceViews } from './maintenanceNav';

/** The workshop's page, for its supervisor and its technicians. */
export const MaintenanceDashboard = () => (
  <ServiceDashboard
    page="maintenance"
    roleLabel="Maintenance"
    home="dashboard"
    dashboard={maintenanceViews}
    load={maintenanceService.bootstrap}
    changes={['maintenance']}
    context={MaintenanceStart}
    entries={start => maintenanceEntries(start?.user.isSupervisor === true)}
    offline="Inspections, starting and completing jobs, goods received and parts movements are saved on this computer and sent when the connection returns. Triage, procurement, issuing work orders, files and reports need a connection."
  />
);
