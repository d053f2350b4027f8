import { Dice } from '#servers/kit/sample';
import type { ReportingFacility } from '#servers/sample/surveillance/facilities';

/** People at work there, the same each day. */
export function staffOf(facility: ReportingFacility) {
  const seed = [...facility._id].reduce((sum, letter) => (Math.imul(sum, 31) + letter.charCodeAt(0)) | 0, 3);
  const dice = new Dice(seed);
  const size = { hospital: 8, clinic: 1.4, lab: 1, pharmacy: 1 }[facility.facilityType];
  const many = (usual: number) => Math.max(1, Math.round(usual * size * (0.7 + dice.next() * 0.6)));
  return {
    doctors: many(3),
    nurses: many(9),
    supportStaff: many(5),
    adminStaff: many(2),
    departments: facility.facilityType === 'hospital' ? dice.int(7, 16) : dice.int(1, 4),
    pharmacists: many(2),
    pathologists: many(1),
    labTechs: many(4),
  };
}
