/** Where the server keeps a facility's own forms; names after ":" are put in by whoever calls. */
export const CUSTOM_FORM_ROUTES = {
  /** The three places where forms are built; `createFormBuilderApi` says what stands below them. */
  builder: '/custom-forms/builder',
  departmentBuilder: '/custom-forms/departments/:departmentId/builder',
  libraryBuilder: '/custom-forms/library/builder',

  previewPatients: '/custom-forms/preview-patients',

  available: '/custom-forms/fill/available',
  offlineBundle: '/custom-forms/fill/offline-bundle',
  required: '/custom-forms/fill/required',
  definition: '/custom-forms/fill/:code',
  context: '/custom-forms/fill/:code/context',
  record: '/custom-forms/fill/:code/entries',
  print: '/custom-forms/fill/:code/print',
  entry: '/custom-forms/entries/:id',
  amend: '/custom-forms/entries/:id/amend',
  sign: '/custom-forms/entries/:id/sign',
  enteredInError: '/custom-forms/entries/:id/entered-in-error',
  breakGlass: '/custom-forms/entries/:id/break-glass',
  patientEntries: '/custom-forms/patients/:patientId/entries',

  supplyItems: '/custom-forms/lookups/supply-items',
  bloodUnits: '/custom-forms/lookups/blood-units',

  settings: '/custom-forms/settings',
  windDowns: '/custom-forms/wind-downs',
  windDownForm: '/custom-forms/wind-downs/:id/forms/:formId',
  approval: '/custom-forms/approvals/:id',
  decide: '/custom-forms/approvals/:id/decision',
  decideDepartment: '/custom-forms/approvals/:id/department-decision',
  withdraw: '/custom-forms/approvals/:id/withdraw',

  library: '/custom-forms/library/templates',
  libraryTemplate: '/custom-forms/library/templates/:id',
  adoptTemplate: '/custom-forms/library/templates/:id/adopt',
  libraryPacks: '/custom-forms/library/packs',
  adoptPack: '/custom-forms/library/packs/:departmentId/adopt',
  libraryUpdate: '/custom-forms/builder/:formId/library-update',

  requestRights: '/departments/:departmentId/form-requests/rights',
  departmentRequests: '/departments/:departmentId/form-requests',
  withdrawRequest: '/departments/:departmentId/form-requests/:id/withdraw',
  attachToRequest: '/departments/:departmentId/form-requests/:id/attachments',
  departmentAttachment: '/departments/:departmentId/form-requests/:id/attachments/:index',
  requests: '/custom-forms/requests',
  request: '/custom-forms/requests/:id',
  startRequest: '/custom-forms/requests/:id/start',
  declineRequest: '/custom-forms/requests/:id/decline',
  requestAttachment: '/custom-forms/requests/:id/attachments/:index',
  platformRequests: '/platform/custom-form-requests',
  declinePlatformRequest: '/platform/custom-form-requests/:id/decline',
  platformAttachment: '/platform/custom-form-requests/:id/attachments/:index',

  blockPolicy: '/custom-forms/governance/countries/:country/blocks',
  blockPolicyPlace: '/custom-forms/governance/countries/:country/blocks/:touchpoint',
  blockVersions: '/custom-forms/governance/blocks',
  retireBlockVersion: '/custom-forms/governance/blocks/:code/versions/:version/retire',
  restoreBlockVersion: '/custom-forms/governance/blocks/:code/versions/:version/restore',
  formLimits: '/custom-forms/governance/limits',
  facilityLimits: '/custom-forms/governance/limits/:facilityId',

  reportSummary: '/custom-forms/reports/summary',
  exportCsv: '/custom-forms/builder/:formId/entries.csv',
  dictionaryCsv: '/custom-forms/builder/:formId/dictionary.csv',
} as const;

type Names<Route extends string> = Route extends `${string}:${infer Name}/${infer Rest}`
  ? Name | Names<Rest>
  : Route extends `${string}:${infer Name}`
    ? Name
    : never;

export type CustomFormRoute = keyof typeof CUSTOM_FORM_ROUTES;
export type RouteValues<Route extends CustomFormRoute> = Record<
  Names<(typeof CUSTOM_FORM_ROUTES)[Route]>,
  string | number
>;
