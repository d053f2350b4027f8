/*
 * Builds the views of two dashboards from two small areas and checks who gets what, under which
 * label and in which order. Only `beds` is ordered, so the nurse's other entries share the last
 * place and keep the order of the areas.
 */
import { expect, test } from 'vitest';
import { type AreaFile, areaViews } from './areaViews';
import { dashboardViews } from './viewTable';

const open = async () => () => null;
const files: Record<string, AreaFile> = {
  wards: {
    views: areaViews({
      settings: { for: ['doctor', 'nurse'], open },
      messages: { label: 'Notes', for: ['nurse'], open },
      beds: { label: 'Beds & Wards', for: ['doctor', 'nurse'], open, but: { nurse: { label: 'Beds' } } },
    }),
  },
  desk: { views: areaViews({ patients: { label: 'Patients', for: ['nurse'], open } }) },
};
const labels = (dashboard: 'doctor' | 'nurse') =>
  dashboardViews(dashboard, files, ['beds']).entries.map(({ label }) => label);

test('a dashboard has what is for it, in its own order and words; what it does not order comes last', () => {
  expect(labels('nurse')).toEqual(['Beds', 'Notes', 'Patients']);
  expect(labels('doctor')).toEqual(['Beds & Wards']);
  // `settings` has no label: it can be opened, but the sidebar does not list it.
  expect(Object.keys(dashboardViews('doctor', files, ['beds']).table).sort()).toEqual(['beds', 'settings']);
});
