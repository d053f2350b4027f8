/** Where the health-record server keeps vaccinations, with a record in the place of ":id"; the local server reads it too. */
export const IMMUNIZATION_ROUTES = {
  /** What was given, and what is planned for one child. */
  records: '/immunization',
  search: '/immunization/v2',
  record: '/immunization/:id',
  reaction: '/immunization/:id/reaction',
  void: '/immunization/:id/void',
  ofPatient: '/immunization/patient/:id',
  plan: '/immunization/patient/:id/schedule',
  makePlan: '/immunization/patient/:id/schedule/generate',
  addDose: '/immunization/patient/:id/schedule/custom',
  prescribe: '/immunization/patient/:id/schedule/prescribe',
  administer: '/immunization/schedule/:id/administer',
  administerBatch: '/immunization/schedule/administer-batch',
  defer: '/immunization/schedule/:id/defer',
  fhir: '/immunization/fhir/:id',
  importFhir: '/immunization/import/fhir/:id',

  /** The facility's own schedule, and where its vaccines come from. */
  schedule: '/immunization/settings/schedule',
  scheduleDose: '/immunization/settings/schedule/:id',
  vaccines: '/immunization/settings/vaccines',
  vaccine: '/immunization/settings/vaccines/:id',
  makePlans: '/immunization/settings/generate-plans',
  stock: '/immunization/stock',

  due: '/immunization/due',
  coverage: '/immunization/coverage',
  reactions: '/immunization/reactions',
} as const;
