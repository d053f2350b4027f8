/*
 * Checks that births, deaths, ages, medicines and stock expiry go by the day on the hospital's
 * stored clock, not by the zone of the computer. One fixed moment is read under two zones that lie
 * 26 hours apart, and what the form, print and pharmacy helpers make of it is compared with the
 * day and time expected there.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { isCurrentMedicine } from '#areas/pharmacy/services/currentMedicines';
import { medicationOrderOf } from '#areas/pharmacy/services/medicationOrder';
import { hasExpired } from '#areas/pharmacy/stock/expiry';
import { ageDaysOf } from '#core/clinical/vitalLimits';
import { getApiFacilityId } from '#core/http/request';
import { latestOf } from '#ui/inputs/dateInputRules';
import { formatPrintDate, printedMoment } from '#ui/print/printParts';
import { checkDeath, firstDeathForm, momentOfDeath } from '../../deaths/registration/deathForm';
import { birthOf } from '../../services/birth';
import { diedText } from '../../services/deathRules';
import { checkBirth, createBirthFormDefaults, formOfBirth, momentOf } from './birthForm';

// Only Date is faked, so timers run as usual. The signs in Etc names are reversed: 11:30 UTC is
// 01:30 on 11 March in Etc/GMT-14 and 23:30 on 9 March in Etc/GMT+12.
beforeEach(() => {
  vi.useFakeTimers({ toFake: ['Date'], now: new Date('2026-03-10T11:30:00Z') });
});
afterEach(() => {
  vi.useRealTimers();
  localStorage.clear();
});

// More than a day apart: whatever zone this computer is set to, one of the hospitals has another day.
test.each([
  ['Etc/GMT-14', { yesterday: '2026-03-10', today: '2026-03-11', time: '01:15' }],
  ['Etc/GMT+12', { yesterday: '2026-03-08', today: '2026-03-09', time: '23:15' }],
])(
  'births, deaths, ages and medicines go by the day of the hospital in %s',
  (zone, { yesterday, today, time }) => {
    const clock = JSON.stringify({ zone, morning: '07:00' });
    // Stored before the first helper runs, under a key that holds the facility's id.
    localStorage.setItem(`velto_hospital_clock_${getApiFacilityId()}`, clock);
    const quarterAgo = '2026-03-10T11:15:00.000Z';

    const baby = { ...createBirthFormDefaults(), birthDate: today, birthTime: time };
    expect(momentOf(baby)).toBe(quarterAgo);
    // Read in another zone, this moment could land in the future and be refused.
    expect(checkBirth(baby, 'doctor')).not.toHaveProperty('birthTime');
    expect(formOfBirth(birthOf({ _id: 'b', dateOfBirth: quarterAgo }))).toMatchObject({
      birthDate: today,
      birthTime: time,
    });
    expect(latestOf({}) >= today).toBe(true);

    const death = firstDeathForm({ diedAt: quarterAgo });
    expect(death).toMatchObject({ dateOfDeath: today, timeOfDeath: time });
    expect(momentOfDeath(death)).toBe(quarterAgo);
    expect(checkDeath(death)).not.toHaveProperty('dateOfDeath');
    expect(checkDeath(death)).not.toHaveProperty('timeOfDeath');
    // A death without a known time still keeps its day, while the printed time stays empty.
    const unknown = momentOfDeath({ ...death, isTimeUnknown: true });
    expect(diedText(unknown)).toMatch(/time not known$/);
    expect(printedMoment(quarterAgo)).toEqual({
      day: formatPrintDate(today),
      time: expect.stringMatching(/15/),
    });
    expect(printedMoment(unknown)).toEqual({ day: formatPrintDate(today), time: '' });

    expect(ageDaysOf({ dateOfBirth: yesterday })).toBe(1);
    const isCurrent = (endDate: string) =>
      isCurrentMedicine(medicationOrderOf({ status: 'active', endDate }));
    // The last day itself still counts: what ends or expires today is current, what did so
    // yesterday is not.
    expect([isCurrent(today), isCurrent(yesterday)]).toEqual([true, false]);
    expect([hasExpired(today), hasExpired(yesterday)]).toEqual([false, true]);
  },
);
