import type { ViewTable } from '#ui/shell/viewTable';
import { CriticalAlerts } from './alerts/CriticalAlerts';

/** Critical vital signs reach the responsible doctor as they reach the nurse of the bed. */
export const around = CriticalAlerts;

export const views: ViewTable = {};
