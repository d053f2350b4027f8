/** The three places where forms are built; `builderRoutes` says what stands below them. */
export const FORM_BUILDERS = {
  facility: '/custom-forms/builder',
  department: '/custom-forms/departments/:departmentId/builder',
  library: '/custom-forms/library/builder',
} as const;

/** Building forms, at one of these places. */
export const builderRoutes = (base: string) =>
  ({
    meta: ['get', `${base}/meta`],
    list: ['get', base],
    create: ['post', base],
    importScan: ['post', `${base}/import`],
    importLint: ['post', `${base}/import/lint`],
    form: ['get', `${base}/:formId`],
    remove: ['delete', `${base}/:formId`],
    saveDraft: ['put', `${base}/:formId/draft`],
    lint: ['post', `${base}/:formId/lint`],
    diff: ['get', `${base}/:formId/diff`],
    version: ['get', `${base}/:formId/versions/:version`],
    previewRender: ['post', `${base}/:formId/preview/render`],
    previewValidate: ['post', `${base}/:formId/preview/validate`],
    previewPdf: ['post', `${base}/:formId/preview/pdf`],
    publish: ['post', `${base}/:formId/publish`],
    retire: ['post', `${base}/:formId/retire`],
    restore: ['post', `${base}/:formId/restore`],
    reviewed: ['post', `${base}/:formId/reviewed`],
    setOwner: ['put', `${base}/:formId/owner`],
  }) as const;

/** Where the server keeps a facility's own forms; names after ":" are put in by whoever calls, in their order. */
export const CUSTOM_FORM_ROUTES = {
  previewPatients: ['get', '/custom-forms/preview-patients'],

  available: ['get', '/custom-forms/fill/available'],
  offlineBundle: ['get', '/custom-forms/fill/offline-bundle'],
  required: ['get', '/custom-forms/fill/required'],
  definition: ['get', '/custom-forms/fill/:code'],
  context: ['get', '/custom-forms/fill/:code/context'],
  record: ['post', '/custom-forms/fill/:code/entries'],
  print: ['get', '/custom-forms/fill/:code/print'],
  entry: ['get', '/custom-forms/entries/:id'],
  amend: ['post', '/custom-forms/entries/:id/amend'],
  sign: ['post', '/custom-forms/entries/:id/sign'],
  enteredInError: ['post', '/custom-forms/entries/:id/entered-in-error'],
  breakGlass: ['post', '/custom-forms/entries/:id/break-glass'],
  patientEntries: ['get', '/custom-forms/patients/:patientId/entries'],

  supplyItems: ['get', '/custom-forms/lookups/supply-items'],
  bloodUnits: ['get', '/custom-forms/lookups/blood-units'],

  settings: ['get', '/custom-forms/settings'],
  saveSettings: ['put', '/custom-forms/settings'],
  windDowns: ['get', '/custom-forms/wind-downs'],
  decideWindDown: ['put', '/custom-forms/wind-downs/:id/forms/:formId'],
  approval: ['get', '/custom-forms/approvals/:id'],
  decide: ['post', '/custom-forms/approvals/:id/decision'],
  decideDepartment: ['post', '/custom-forms/approvals/:id/department-decision'],
  withdraw: ['post', '/custom-forms/approvals/:id/withdraw'],

  library: ['get', '/custom-forms/library/templates'],
  libraryTemplate: ['get', '/custom-forms/library/templates/:id'],
  adoptTemplate: ['post', '/custom-forms/library/templates/:id/adopt'],
  offerTemplate: ['put', '/custom-forms/library/builder/:formId/offered'],
  installStarters: ['post', '/custom-forms/library/builder/starters'],
  libraryPacks: ['get', '/custom-forms/library/packs'],
  adoptPack: ['post', '/custom-forms/library/packs/:departmentId/adopt'],
  libraryUpdate: ['get', '/custom-forms/builder/:formId/library-update'],
  applyLibraryUpdate: ['post', '/custom-forms/builder/:formId/library-update'],

  requestRights: ['get', '/departments/:departmentId/form-requests/rights'],
  departmentRequests: ['get', '/departments/:departmentId/form-requests'],
  addRequest: ['post', '/departments/:departmentId/form-requests'],
  withdrawRequest: ['post', '/departments/:departmentId/form-requests/:id/withdraw'],
  attachToRequest: ['post', '/departments/:departmentId/form-requests/:id/attachments'],
  departmentAttachment: ['get', '/departments/:departmentId/form-requests/:id/attachments/:index'],
  requests: ['get', '/custom-forms/requests'],
  request: ['get', '/custom-forms/requests/:id'],
  startRequest: ['post', '/custom-forms/requests/:id/start'],
  declineRequest: ['post', '/custom-forms/requests/:id/decline'],
  requestAttachment: ['get', '/custom-forms/requests/:id/attachments/:index'],
  platformRequests: ['get', '/platform/custom-form-requests'],
  declinePlatformRequest: ['post', '/platform/custom-form-requests/:id/decline'],
  platformAttachment: ['get', '/platform/custom-form-requests/:id/attachments/:index'],

  blockPolicy: ['get', '/custom-forms/governance/countries/:country/blocks'],
  setBlockPolicy: ['put', '/custom-forms/governance/countries/:country/blocks/:touchpoint'],
  clearBlockPolicy: ['delete', '/custom-forms/governance/countries/:country/blocks/:touchpoint'],
  blockVersions: ['get', '/custom-forms/governance/blocks'],
  retireBlockVersion: ['post', '/custom-forms/governance/blocks/:code/versions/:version/retire'],
  restoreBlockVersion: ['post', '/custom-forms/governance/blocks/:code/versions/:version/restore'],
  formLimits: ['get', '/custom-forms/governance/limits'],
  setFacilityLimits: ['put', '/custom-forms/governance/limits/:facilityId'],

  reportSummary: ['get', '/custom-forms/reports/summary'],
  exportCsv: ['get', '/custom-forms/builder/:formId/entries.csv'],
  dictionaryCsv: ['get', '/custom-forms/builder/:formId/dictionary.csv'],
} as const;
