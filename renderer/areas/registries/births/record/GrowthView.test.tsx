import { expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { patientService } from '#areas/patients/services/patientService';
import { getApiFacilityId } from '#core/http/request';
import { startWork } from '#ui/testing/startWork';
import { VeltoProvider } from '#ui/theme/VeltoProvider';
import { GrowthView, useGrowth } from './GrowthView';

function Child() {
  const growth = useGrowth('c1');
  return <GrowthView patientId="c1" name="Sina Vea" born="2026-01-02" sex="female" growth={growth} mayLog />;
}

test('a weight from a child’s card is kept on that day of the hospital', async () => {
  await startWork('admin');
  const clock = JSON.stringify({ zone: 'Etc/GMT-14', morning: '07:00' });
  localStorage.setItem(`velto_hospital_clock_${getApiFacilityId()}`, clock);
  const add = vi.spyOn(patientService, 'addGrowth').mockResolvedValue({});
  await render(
    <VeltoProvider>
      <Child />
    </VeltoProvider>,
  );
  await page.getByRole('button', { name: 'Log Weight' }).click();
  await page.getByRole('textbox', { name: 'Measured on' }).fill('05032026');
  await page.getByRole('textbox', { name: 'Weight' }).fill('4.9');
  await page.getByRole('button', { name: 'Save' }).click();
  await expect.poll(() => add.mock.calls[0]?.[1]).toMatchObject({ recordedAt: '2026-03-04T22:00:00.000Z' });
});
