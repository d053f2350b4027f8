/** Where the health-record server keeps vaccinations, with a record in the place of ":id"; the local server reads it too. */
export const IMMUNIZATION_ROUTES = {
  /** What was given, and what is planned for one child. */
  records: ['get', '/immunization'],
  addRecord: ['post', '/immunization'],
  search: ['get', '/immunization/v2'],
  record: ['get', '/immunization/:id'],
  reportReaction: ['patch', '/immunization/:id/reaction'],
  void: ['post', '/immunization/:id/void'],
  ofPatient: ['get', '/immunization/patient/:id'],
  plan: ['get', '/immunization/patient/:id/schedule'],
  makePlan: ['post', '/immunization/patient/:id/schedule/generate'],
  addDose: ['post', '/immunization/patient/:id/schedule/custom'],
  prescribe: ['post', '/immunization/patient/:id/schedule/prescribe'],
  administer: ['post', '/immunization/schedule/:id/administer'],
  administerBatch: ['post', '/immunization/schedule/administer-batch'],
  defer: ['post', '/immunization/schedule/:id/defer'],
  fhir: ['get', '/immunization/fhir/:id'],
  importFhir: ['post', '/immunization/import/fhir/:id'],

  /** The facility's own schedule, and where its vaccines come from. */
  schedule: ['get', '/immunization/settings/schedule'],
  changeScheduleDose: ['put', '/immunization/settings/schedule/:id'],
  addVaccine: ['post', '/immunization/settings/vaccines'],
  changeVaccine: ['patch', '/immunization/settings/vaccines/:id'],
  makePlans: ['post', '/immunization/settings/generate-plans'],
  stock: ['get', '/immunization/stock'],

  due: ['get', '/immunization/due'],
  coverage: ['get', '/immunization/coverage'],
  reactions: ['get', '/immunization/reactions'],
} as const;
