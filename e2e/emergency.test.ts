import { expect, test } from 'vitest';
import type { Fields } from '#core/kit/answers';
import { begin, button } from './kit';

test('an unknown person: triaged, in intensive care, a slip that alarms and is corrected, a bed given back', {
  timeout: 240_000,
}, async () => {
  const nurse = await begin({ page: 'nurse', as: 'headnurse' });
  const { world } = nurse;
  const records = (table: string) => world.records<Fields>('ehr', table);
  const { page } = nurse;

  await button(page, 'Emergency').click();
  await button(page, 'Register emergency').click();
  const dialog = page.getByRole('dialog');
  await dialog.getByLabel('What happened').fill('Found beside the road, bleeding from the left thigh');
  await dialog.getByRole('radio', { name: /Resuscitation/ }).click();
  await button(dialog, 'Register').click();
  await dialog.getByText(/Emergency visit ED-/).waitFor();
  const visit = (await records('encounters')).find(each =>
    /beside the road/.test(String(each.reasonForVisit)),
  )!;
  const her = (await records('patients')).find(each => each._id === visit.patientId)!;
  const name = String(her.fullName);
  expect(her).toMatchObject({ isUnknownPatient: true });
  expect(visit).toMatchObject({ edStatus: 'arrived', priority: 'level_1' });

  await button(dialog, 'Record triage').click();
  await dialog.getByText('Age not known, so adult limits hold').waitFor();
  await dialog.getByRole('radio', { name: /Resuscitation/ }).click();
  await dialog.getByRole('textbox', { name: 'Heart rate' }).fill('128');
  await dialog.getByRole('textbox', { name: 'Systolic BP' }).fill('84');
  await button(dialog, 'Save triage').click();
  await dialog.waitFor({ state: 'detached' });
  expect((await records('emergency-triages')).find(each => each.patientId === her._id)).toMatchObject({
    vitals: { heartRate: 128, bloodPressureSystolic: 84 },
    triageAssessment: { triageCategory: 'cat1' },
  });

  const bed = (await records('beds')).find(
    each => each.wardName === 'Intensive Care Unit' && each.status === 'available',
  )!;
  await button(page, `More actions for ${name}`).click();
  await page.getByRole('menuitem', { name: 'Admit to a ward' }).click();
  await dialog.getByRole('combobox', { name: 'Ward' }).click();
  await page.getByRole('option', { name: /^Intensive Care Unit/ }).click();
  await dialog.getByRole('textbox', { name: 'Bed' }).fill(String(bed.bedNumber));
  await page.getByRole('option', { name: String(bed.bedNumber) }).click();
  await button(dialog, 'Admit').click();
  await button(dialog, 'Skip for now').click();
  // Whoever looks after the unit hears of it on any view.
  await button(page, 'Patients').click();

  const doctor = await begin({ page: 'doctor', as: 'doctor', world });
  await button(doctor.page, 'ICU & HDU Rounds').click();
  await button(doctor.page, 'Admissions').click();
  await doctor.page.getByRole('heading', { name: 'ICU / HDU Admissions' }).waitFor();
  await doctor.page.getByText('Unit Board', { exact: true }).click();
  const measuring = doctor.page.getByRole('dialog');
  await button(doctor.page, `Record Vitals ${name}`).click();
  await measuring.getByRole('textbox', { name: 'Heart Rate' }).fill('18');
  await button(measuring, 'Save Vitals').click();
  const alert = `Critical alert — ${String(bed.bedNumber)} · ${name}: Heart rate 18 bpm`;
  await page.getByText(alert).waitFor({ timeout: 10_000 });

  await button(doctor.page, `More actions for ${name}`).click();
  await doctor.page.getByRole('menuitem', { name: 'View Vitals' }).click();
  await button(measuring, 'Correct').click();
  await measuring.getByRole('textbox', { name: /^Heart Rate/ }).fill('81');
  await measuring.getByLabel('Reason for correction').fill('Typed 18 instead of 81');
  await button(measuring, 'Save correction').click();
  await measuring.getByText(/Corrected .* by you: Typed 18 instead of 81 \(was Heart Rate 18\)/).waitFor();
  await button(measuring, 'Close').last().click();
  const stay = (await records('encounters')).find(each => each.patientId === her._id && each.type === 'IPD')!;
  expect((await records('icu-vitals')).find(each => each.icuAdmissionId === stay._id)).toMatchObject({
    heartRate: 81,
    isCriticalAlert: false,
  });

  await button(doctor.page, `More actions for ${name}`).click();
  await doctor.page.getByRole('menuitem', { name: 'Discharge' }).click();
  await measuring.getByLabel('Discharge Summary').fill('Bleeding stopped, circulation stable.');
  await measuring.getByRole('combobox', { name: 'Next ward' }).click();
  await doctor.page.getByRole('option', { name: /^Surgical Ward/ }).click();
  await button(measuring, 'Confirm Discharge').click();
  await doctor.page.getByText('Patient discharged from ICU/HDU.').waitFor();
  expect((await records('beds')).find(each => each._id === bed._id)).toMatchObject({ status: 'cleaning' });
  // She has left the unit, not the hospital, and the ward knows of her.
  expect((await records('transfers')).find(each => each.patientId === her._id)).toMatchObject({
    status: 'pending',
  });
  expect((await records('encounters')).find(each => each._id === stay._id)).toMatchObject({
    status: 'active',
  });
  expect([...nurse.problems, ...doctor.problems]).toEqual([]);
});
