/** What the map can show, and by which figures it can colour the districts; the layer's own count comes first. */
export const MAP_LAYER_METRICS = {
  Facilities: ['Facilities', 'Visits', 'Staff'],
  Patients: ['Patients', 'Active', 'New'],
  Diseases: ['Cases', 'Deaths'],
} as const;

export type MapLayer = keyof typeof MAP_LAYER_METRICS;
export type MapMetric = (typeof MAP_LAYER_METRICS)[MapLayer][number];

export const MAP_ANALYTICS_LAYERS = Object.keys(MAP_LAYER_METRICS) as MapLayer[];

/** The tabs of facility types with the codes that the server knows; any other tab means all of them. */
export const MAP_FACILITY_TYPES = {
  Hospitals: 'hospital',
  Clinics: 'clinic',
  Labs: 'lab',
  Pharmacies: 'pharmacy',
} as const;

export const FACILITY_TYPE_CODES = Object.values(MAP_FACILITY_TYPES);
export type FacilityType = (typeof FACILITY_TYPE_CODES)[number];

export const facilityTypeOf = (tab: string): FacilityType | undefined =>
  Object.hasOwn(MAP_FACILITY_TYPES, tab)
    ? MAP_FACILITY_TYPES[tab as keyof typeof MAP_FACILITY_TYPES]
    : undefined;

/** The colour and the picture of a facility's pin, by its type. */
export const FACILITY_MARKER_STYLES: Readonly<Record<FacilityType, { color: string; icon: string }>> = {
  hospital: { color: '#3478F5', icon: 'Hospital.svg' },
  clinic: { color: '#EE89DF', icon: 'clinic.svg' },
  lab: { color: '#00DC00', icon: 'Microscope.svg' },
  pharmacy: { color: '#EAC33B', icon: 'streamline-plump_pharmacy.svg' },
};

export const POINT_COLORS = { Patients: '#EC4899', Diseases: '#EF4444' } as const;

export const MAP_ANALYTICS_PERIODS = [
  { value: 'today', label: 'Today' },
  { value: 'this_week', label: 'This Week' },
  { value: 'this_month', label: 'This Month' },
  { value: 'this_quarter', label: 'This Quarter' },
  { value: 'this_year', label: 'This Year' },
  { value: 'last_7_days', label: 'Last 7 Days' },
  { value: 'last_30_days', label: 'Last 30 Days' },
  { value: 'last_90_days', label: 'Last 90 Days' },
] as const;

/** Where maps begin while nobody knows the country. */
export const MAP_REFERENCE_LONGITUDE = 147;
export const MAP_REFERENCE_LATITUDE = -6;
