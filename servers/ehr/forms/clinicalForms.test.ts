import { expect, onTestFinished, test } from 'vitest';
import { DEPARTMENT_SPECIALTY_CATALOGUE } from '#areas/specialty/vocabulary';
import { openWorld } from '#servers/kit/testWorld';
import { BUILT_IN_FORMS } from '#servers/sample/formsBuiltIn';

test('every form that a specialty wants of a consultation exists, or that would never end', () => {
  const codes = BUILT_IN_FORMS.map(({ formCode }) => formCode);
  const wanted = DEPARTMENT_SPECIALTY_CATALOGUE.flatMap(({ defaultIntakeForms }) => defaultIntakeForms);
  expect(wanted.length).toBeGreaterThan(0);
  expect(wanted.filter(code => !codes.includes(code))).toEqual([]);
});

test('a continuation sheet answers with entries, with one from a scanned paper that has no date, and empty', async () => {
  const world = await openWorld({ sample: true });
  onTestFinished(async () => {
    await world.close();
  });
  const { token } = await world.signIn('doctor');
  const notesOf = async (patientId: unknown) => {
    const answer = await fetch(
      `${world.settings.apiBaseUrl}/clinical-forms/CONTINUATION_SHEET/instances?patientId=${patientId}`,
      { headers: { authorization: `Bearer ${token}` } },
    );
    const { data } = (await answer.json()) as { data?: { content: string }[] };
    return [answer.status, data?.map(({ content }) => content)];
  };
  const entries = await world.records('ehr', 'clinical-form-entries');
  const written = entries.find(({ formCode }) => formCode === 'CONTINUATION_SHEET')!;
  const undated = { ...written, _id: 'scanned', content: 'Read from paper', entryDate: undefined };
  await world.put('ehr', 'clinical-form-entries', [{ ...undated, createdAt: new Date().toISOString() }]);
  expect(await notesOf(written.patientId)).toEqual([
    200,
    [expect.any(String), expect.any(String), 'Read from paper'],
  ]);

  const patients = await world.records('ehr', 'patients');
  const other = patients.find(({ _id }) => !entries.some(({ patientId }) => patientId === _id))!;
  expect(await notesOf(other._id)).toEqual([200, []]);
});
