import { expect, test } from 'vitest';
import {
  buildHistoryScope,
  includesBodyMaps,
  isWiderPreset,
  summarizeSharedSections,
  toHistoryScopePayload,
} from '../services/historyScope';
import {
  approvalScope,
  buildRecordsRequest,
  narrowingPresetOptions,
  recordCountsText,
  recordDateRange,
  recordsRequestRoutes,
  sharingDecisionLabel,
} from './recordAccess';
import { sharedRowText } from './sharedRows';

test('changing the preset keeps every choice that still makes sense', () => {
  const custom = buildHistoryScope('custom', { preset: 'custom', sections: ['labs', 'body_maps'] });
  expect(custom).toMatchObject({ bodyMaps: true, sections: ['labs'], liveUpdates: true });
  const least = buildHistoryScope('minimum', custom);
  expect(least).toMatchObject({ bodyMaps: true, liveUpdates: false });
  expect(buildHistoryScope('episode', least).liveUpdates).toBe(false);
  expect(includesBodyMaps({ preset: 'full', bodyMaps: false, sections: ['body_maps'] })).toBe(false);
});

test('body maps are sent only on their own word', () => {
  expect(toHistoryScopePayload({ preset: 'episode', bodyMaps: true })).toEqual({
    preset: 'episode',
    sections: ['body_maps'],
  });
  expect(toHistoryScopePayload({ preset: 'custom' })).toEqual({
    preset: 'custom',
    sections: ['safety_summary'],
    window: { from: null, to: null },
  });
});

test('presets can be compared, a custom choice cannot', () => {
  expect([
    isWiderPreset('recent', 'episode'),
    isWiderPreset('full', 'custom'),
    isWiderPreset('full', 'full'),
  ]).toEqual([true, false, false]);
});

test('what was shared is counted, section by section', () => {
  const safety_summary = { allergies: [{}, {}], activeMedications: [{}] };
  const sections = { labs: 'broken', safety_summary, later: [] };
  expect(summarizeSharedSections({ sections }).map(each => [each.key, each.count])).toEqual([
    ['safety_summary', 3],
    ['labs', 0],
  ]);
});

const location = {
  facilityId: 'f1',
  name: 'Hilltop',
  via: [
    { facilityId: 'v1', name: 'Clinic', canReshare: true },
    { facilityId: 'v2', name: 'Post' },
  ],
};

test('records can be asked for directly, through whoever referred the patient, or in an emergency', () => {
  expect(recordsRequestRoutes(location).map(each => each.key)).toEqual([
    'direct',
    'via:v1',
    'via:v2',
    'break_glass',
  ]);
  const ask = { patientId: 'p1', location, preset: 'recent', bodyMaps: true, reason: ' Unconscious ' };
  expect(buildRecordsRequest({ ...ask, routeKey: 'break_glass' })).toEqual({
    patientId: 'p1',
    sourceFacilityId: 'f1',
    route: 'break_glass',
    reason: 'Unconscious',
  });
  expect(buildRecordsRequest({ ...ask, routeKey: 'via:v2', reason: '' })).toEqual({
    patientId: 'p1',
    sourceFacilityId: 'f1',
    route: 'via_referrer',
    viaFacilityId: 'v2',
    requestedScope: { preset: 'recent', sections: ['body_maps'] },
  });
});

test('an approval grants what was asked for, or less', () => {
  const all = { preset: 'full', sections: ['body_maps'] };
  expect(approvalScope(all, 'episode', false)).toEqual({ preset: 'episode', sections: [] });
  expect(approvalScope(all, '', true)).toEqual(all);
  expect(approvalScope({ preset: 'full' }, '', true)).toBeUndefined();
  expect(narrowingPresetOptions('recent').map(each => each.label)).toEqual([
    'As requested',
    'Minimum',
    'Episode',
  ]);
  expect(narrowingPresetOptions('custom').map(each => each.value)).toEqual(['', 'minimum']);
});

test.each([
  [{ route: 'via_referrer', stage: 'at_via', myRole: 'via' }, 'Asked through you (you referred the patient)'],
  [{ route: 'via_referrer', viaDecision: 'relayed' }, 'Forwarded by the referring facility'],
  [{ route: 'direct', decidedByName: 'Patient' }, 'Released by the patient'],
  [{ route: 'direct' }, ''],
])('how %o was decided', (request, label) => {
  expect(sharingDecisionLabel(request)).toBe(label);
});

test('records elsewhere: how many, and from when', () => {
  expect(recordCountsText({ labs: 3, encounters: 12, imaging: 0 })).toBe('12 visits · 3 lab results');
  expect(recordCountsText({ encounters: 1, maternal: 1 })).toBe('1 visit · 1 pregnancy / anc');
  expect(recordCountsText({ labs: 0 })).toBe('Registered, no records yet');
  expect(recordDateRange('2024-03-05', '2025-01-02')).toBe('Mar 2024 – Jan 2025');
  expect(recordDateRange('2024-03-05', '2024-03-05')).toBe('Mar 2024');
});

test.each([
  [
    'labs',
    { testName: 'Potassium', value: 6.8, unit: 'mmol/L', critical: true, abnormal: true },
    'Potassium · 6.8 mmol/L · CRITICAL',
  ],
  ['maternal', { status: 'active' }, 'active · G?P? · 0 ANC visits'],
  [
    'encounters',
    { type: 'Outpatient visit', clinic: 'Eye', diagnoses: [{ text: 'Cataract' }] },
    'Outpatient visit · Eye · Cataract',
  ],
])('a record of %s on one line', (section, row, text) => {
  expect(sharedRowText(section, row)).toBe(text);
});
