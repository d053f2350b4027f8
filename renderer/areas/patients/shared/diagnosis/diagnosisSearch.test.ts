import { beforeEach, expect, test } from 'vitest';
import { codeSetsService } from '#areas/facility/services/codeSetsService';
import type { TestWorld } from '#servers/kit/testWorld';
import { startWork, workAs } from '#ui/testing/startWork';
import { hasDiagnosisCopy, refreshDiagnosisOfflineCache, scoreDiagnosisEntry } from './diagnosisCopy';
import { icd10CodeOf, toDiagnosisOption } from './diagnosisOption';
import { diagnosisChanges, diagnosisText, withDiagnosis } from './listedDiagnosis';
import { searchDiagnoses } from './searchDiagnoses';

let world: TestWorld;

beforeEach(async () => {
  ({ world } = await startWork('doctor', { sample: false }));
});

const names = async (term: string) => {
  const { options, offline } = await searchDiagnoses(term);
  return { offline, codes: options.map(option => option.icdCode) };
};

test('offline, an earlier search answers, then the copy of the code lists', async () => {
  await refreshDiagnosisOfflineCache();
  expect(hasDiagnosisCopy()).toBe(true);
  const online = await names('asthma');
  expect(online).toEqual({ offline: false, codes: ['J45.9', 'J45.0', 'J46'] });

  await world.fail({ mode: 'down' });
  expect(await names('Asthma')).toEqual({ ...online, offline: true });
  expect(await names('J45')).toEqual({ offline: true, codes: ['J45.0', 'J45.9'] });
  expect((await names('pneum bron')).codes).toEqual(['J18.0']);
  expect((await names('malaria plasmodium')).codes).toHaveLength(3);
});

test('a list that breaks off while it is copied keeps its former entries, and is asked for again', async () => {
  await refreshDiagnosisOfflineCache();
  const before = localStorage.getItem('velto_dx_offline_meta');
  const copy = localStorage.getItem('velto_dx_offline_cache');
  await world.fail({ mode: 'status', status: 500, path: '/entries' });
  await refreshDiagnosisOfflineCache();
  expect(localStorage.getItem('velto_dx_offline_cache')).toBe(copy);
  expect(localStorage.getItem('velto_dx_offline_meta')).toBe(before);
});

test('what is picked from a country’s list is kept under ICD-10', async () => {
  await world.close();
  ({ world } = await startWork('admin'));
  await codeSetsService.applyPreset('national');
  await workAs(world, 'doctor');
  const [malaria] = (await searchDiagnoses('malaria, unsp')).options;
  expect(malaria).toMatchObject({ label: 'Malaria, unspecified', icdCode: 'B54' });
  expect(malaria?.otherCodes).toEqual([{ setName: 'PNG morbidity tally list', code: '032' }]);

  const codes = [{ code: '032', codeSetKey: 'PNG_MORBIDITY' }];
  expect(toDiagnosisOption({ display: 'Malaria, other', codes })).toMatchObject({
    icdCode: '032',
    codeSetKey: 'PNG_MORBIDITY',
  });
  expect(icd10CodeOf(toDiagnosisOption({ codes }))).toBe('');
});

test('the 51st search drops the oldest one', async () => {
  const KEY = 'velto_diagnosis_search_cache';
  const full = Object.fromEntries(Array.from({ length: 50 }, (_, n) => [`term ${n}`, []]));
  localStorage.setItem(KEY, JSON.stringify(full));
  await searchDiagnoses('Fever');
  const kept = Object.keys(JSON.parse(localStorage.getItem(KEY) ?? '{}'));
  expect([kept.length, kept[0], kept.at(-1)]).toEqual([50, 'term 1', 'fever']);
});

test.each([
  ['J45.9', 100],
  ['j459', 100],
  ['J45', 50],
  ['asthma uns', 40],
  ['unspecified asthma', 40],
  ['asthma gout', -1],
])('"%s" scores %i for asthma', (term, score) => {
  expect(scoreDiagnosisEntry({ code: 'J45.9', display: 'Asthma, unspecified' }, term)).toBe(score);
});

test('a list of diagnoses changes entry by entry, commas and all', () => {
  const stored = [
    { id: 'c1', name: 'Asthma, unspecified' },
    { id: 'c2', name: 'Gout', code: 'M10.9' },
  ];
  const coded = withDiagnosis(stored, { name: 'asthma, unspecified', code: 'J45.9' });
  const edited = withDiagnosis(coded, { name: 'Anaemia' }).filter(each => each.id !== 'c2');
  expect(diagnosisChanges(stored, edited)).toEqual({
    removed: [stored[1]],
    added: [{ name: 'Anaemia' }],
    coded: [{ ...stored[0], code: 'J45.9' }],
  });
  expect(diagnosisChanges(stored, stored)).toEqual({ removed: [], added: [], coded: [] });
  expect(diagnosisText(stored)).toBe('Asthma / unspecified, Gout');
});
