import { dashboardAnalyticsService } from '#areas/reports/services/dashboardAnalyticsService';
import { warningInWords } from '#core/clinical/patientWarnings';
import { asText, expectList, type Fields, firstOf, idOf } from '#core/kit/answers';
import { liveChannel } from '#core/live/liveChannel';

/** What somebody has to know at once of a patient in their care. */
export interface DashboardAlert extends Fields {
  id: string;
  /** Without an identifier of its own the server cannot be told that it was noted. */
  isNamed: boolean;
  text: string;
  patientId: string;
  patientName: string;
  location: string;
  at: string;
  /** Of the laboratory, and no vital sign. */
  isResult: boolean;
  /** A haemorrhage, or too little air. */
  isOfMinutes: boolean;
}

/** The server tells clinical alerts here; where it cannot be heard, they are asked for. */
export const nurseDashboardAlertSocket = liveChannel('/dashboard', ['dashboard:alert']);

export const isCriticalAlert = ({ type }: Fields): boolean => asText(type).toLowerCase() === 'critical';

export function dashboardAlertOf(alert: Fields): DashboardAlert {
  const text = warningInWords(asText(firstOf(alert.title, alert.message, alert.text))) || 'Critical alert';
  const at = asText(firstOf(alert.createdAt, alert.timestamp, alert.at));
  const patientId = asText(alert.patientId);
  return {
    ...alert,
    id: idOf(alert) || `${patientId} ${text} ${at}`,
    isNamed: idOf(alert) !== '',
    text,
    patientId,
    patientName: asText(alert.patientName),
    location: asText(firstOf(alert.location, alert.room, alert.ward)),
    at,
    isResult: asText(alert.category).toLowerCase() === 'laboratory',
    isOfMinutes: alert.isOfMinutes === true,
  };
}

export async function loadCriticalAlerts(userId: string, signal?: AbortSignal): Promise<DashboardAlert[]> {
  const rows = expectList(await dashboardAnalyticsService.getUserAlerts(userId, signal), 'alerts');
  return (
    rows
      .filter(alert => isCriticalAlert(alert) && !alert.acknowledgedAt)
      .map(dashboardAlertOf)
      // Most readings are taken again by themselves; a potassium of 6.8 is not.
      .sort(
        (a, b) =>
          Number(b.isOfMinutes) - Number(a.isOfMinutes) ||
          Number(b.isResult) - Number(a.isResult) ||
          b.at.localeCompare(a.at),
      )
  );
}
