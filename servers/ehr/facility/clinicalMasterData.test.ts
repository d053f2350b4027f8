import { expect, test } from 'vitest';
import { openWorld } from '#servers/kit/testWorld';
import { saidOf } from './clinicalMasterData';

test.each([
  ['Asthma since childhood', 'asthma', false],
  ['No malaria, pneumonia or asthma', 'asthma', true],
  ['Fever. No cough, asthma', 'asthma', true],
  ['No fever but asthma', 'asthma', false],
  ['Malaria ruled out', 'malaria', true],
  ['Mother has hypertension', 'hypertension', true],
  ['Mother well. Hypertension', 'hypertension', false],
])('"%s": is %s denied? %s', (text, word, negated) => {
  expect(saidOf(text, text.toLowerCase().indexOf(word), word.length).negated).toBe(negated);
});

test('what is only suspected is said to be', () => {
  expect(saidOf('?pneumonia', 1, 9)).toEqual({ negated: false, certainty: 'suspected' });
});

test('what the administrators add to the lists is offered in a visit, and what they retire is not', async () => {
  const world = await openWorld({ sample: true });
  const person = async (role: string) => {
    const { token } = await world.signIn(role);
    return async (method: string, path: string, body?: object) => {
      const headers = { authorization: `Bearer ${token}`, 'content-type': 'application/json' };
      const asked = { method, headers, body: JSON.stringify(body) };
      const answer = await fetch(`${world.settings.apiBaseUrl}/clinical-master-data${path}`, asked);
      return (await answer.json()).data;
    };
  };
  const [admin, doctor] = [await person('admin'), await person('doctor')];
  await admin('POST', '/symptoms', { name: 'Snake bite' });
  const [cough] = await admin('GET', '/symptoms?search=cough');
  await admin('PATCH', `/symptoms/${cough._id}`, { status: 'Retired' });
  const offered = (await doctor('GET', '/trending/symptoms')).map(({ name }: { name: string }) => name);
  expect(offered).toContain('Snake bite');
  expect(offered).not.toContain('Cough');
});
