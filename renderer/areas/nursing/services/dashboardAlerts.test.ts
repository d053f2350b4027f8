/*
 * Adds a high temperature and a blood loss to the alerts of a nurse's own patients and checks the
 * order in which they come back.
 */
import { expect, test } from 'vitest';
import { apiClient } from '#core/http/apiClient';
import { idOf } from '#core/kit/answers';
import { startWork } from '#ui/testing/startWork';
import { loadActiveShift } from './activeShift';
import { loadCriticalAlerts } from './dashboardAlerts';

test('a haemorrhage stands before the results of the laboratory, which stand before other readings', async () => {
  const { user } = await startWork('nurse');
  const { beds } = await loadActiveShift(idOf(user));
  const [one, other] = beds.flatMap(({ patientId }) => patientId ?? []);
  await apiClient.post(`/patient-vitals/${one}/temperature`, { temperature: 41.5 });
  const lost = { patientId: other, bloodLoss: 900 };
  await apiClient.post('/clinical-forms/POST_DELIVERY_OBSERVATION/instances', lost);
  const alerts = await loadCriticalAlerts(idOf(user));
  expect(alerts[0]?.text).toBe('Blood loss 900 mL');
  const lastResult = alerts.findLastIndex(({ isResult }) => isResult);
  // Index 0 is the blood loss. Without a result this would be -1, and the next check would pass
  // even with the temperature first.
  expect(lastResult).toBeGreaterThan(0);
  expect(alerts.findIndex(({ text }) => text.includes('41.5'))).toBeGreaterThan(lastResult);
});
