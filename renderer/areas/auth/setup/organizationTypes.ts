/** A kind of organisation that can be set up from the sign-in page. */
export interface OrganizationType {
  id: string;
  label: string;
  icon: string;
}

/** In the order of the carousel. */
export const ORGANIZATION_TYPES: readonly OrganizationType[] = [
  { id: 'hospital', label: 'Hospital', icon: 'Hospital.svg' },
  { id: 'clinic', label: 'Clinic', icon: 'clinic.svg' },
  { id: 'pharmacy', label: 'Pharmacy', icon: 'streamline-plump_pharmacy.svg' },
  { id: 'laboratory', label: 'Laboratory', icon: 'Flask.svg' },
];

/** Pixels of the middle item, its neighbours and the outer ones. */
interface CarouselSize {
  upTo: number;
  items: readonly [number, number, number];
  icons: readonly [number, number, number];
}

export const ORGANIZATION_CAROUSEL_SIZES: readonly CarouselSize[] = [
  { upTo: 480, items: [74, 56, 42], icons: [32, 24, 18] },
  { upTo: 900, items: [86, 64, 48], icons: [38, 28, 20] },
  { upTo: Number.POSITIVE_INFINITY, items: [100, 70, 52], icons: [44, 32, 24] },
];

export const carouselSize = (windowWidth: number): CarouselSize =>
  ORGANIZATION_CAROUSEL_SIZES.find(({ upTo }) => windowWidth <= upTo)!;

const OFFSETS = [-2, -1, 0, 1, 2] as const;

/** The type that many places further, round and round. */
export const typeAt = (index: number): number =>
  ((index % ORGANIZATION_TYPES.length) + ORGANIZATION_TYPES.length) % ORGANIZATION_TYPES.length;

/** What the five places of the carousel show; with four types the outer two show the same. */
export const carouselPlaces = (selected: number) =>
  OFFSETS.map(offset => ({ offset, type: ORGANIZATION_TYPES[typeAt(selected + offset)]! }));
