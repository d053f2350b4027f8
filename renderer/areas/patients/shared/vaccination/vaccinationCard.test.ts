import { expect, test } from 'vitest';
import { startWork } from '#ui/testing/startWork';
import { generateVaccinationCard } from './vaccinationCard';

test.each([
  [404, 1],
  [500, 0],
])(
  'where the plan of doses answers %i, %i cards are made: none leaves out the next dose',
  async (status, made) => {
    const { world } = await startWork('nurse');
    const [patient] = await world.records('ehr', 'patients');
    await world.fail({ server: 'ehr', mode: 'status', status, method: 'GET', path: '/schedule' });
    const card = generateVaccinationCard({ patientId: String(patient?._id), immunizations: [] });
    await card.catch(() => undefined);
    const asked = (await world.requests('ehr')).filter(({ path }) => path === '/documents/generate');
    expect(asked).toHaveLength(made);
  },
);
