import { screen } from '#ui/shell/screen';

export const pharmacyScreens = {
  home: screen(() => import('./home/PharmacyHome').then(m => m.PharmacyHome)),
  prescriptions: screen(() => import('./prescriptions/PrescriptionsPage').then(m => m.PrescriptionsPage)),
  dispensing: screen(() => import('./dispensing/DispensingHub').then(m => m.DispensingHub)),
  referrals: screen(() => import('./referrals/PharmacyReferralsPage').then(m => m.PharmacyReferralsPage)),
  tasks: screen(() => import('./duties/PharmacyTasksPage').then(m => m.PharmacyTasksPage)),
  stock: screen(() => import('./stock/StockHub').then(m => m.StockHub)),
  wardStock: screen(() => import('./ward-supply/WardStockPage').then(m => m.WardStockPage)),
  warehouse: screen(() => import('./warehouse/WarehousePage').then(m => m.WarehousePage)),
  calendar: screen(() => import('./calendar/PharmacyCalendar').then(m => m.PharmacyCalendar)),
  controlledDrugs: screen(() =>
    import('./controlled-drugs/ControlledDrugsHub').then(m => m.ControlledDrugsHub),
  ),
  compounding: screen(() => import('./compounding/CompoundingHub').then(m => m.CompoundingHub)),
  stewardship: screen(() =>
    import('./stewardship/AntimicrobialStewardshipPage').then(m => m.AntimicrobialStewardshipPage),
  ),
  medicationIssues: screen(() => import('./safety/MedicationSafetyPage').then(m => m.MedicationSafetyPage)),
  patientProfile: screen(() =>
    import('./safety/PatientMedicationProfile').then(m => m.PatientMedicationProfile),
  ),
  billing: screen(() => import('./money/PharmacyBillingPage').then(m => m.PharmacyBillingPage)),
  newSale: screen(() => import('./money/NewSaleScreen').then(m => m.NewSaleScreen)),
  reports: screen(() => import('./reports/PharmacyReportsPage').then(m => m.PharmacyReportsPage)),
  settings: screen(() => import('./settings/PharmacySettingsPage').then(m => m.PharmacySettingsPage)),

  // Of the administrators
  drugMaster: screen(() => import('./medicines/DrugMasterPage').then(m => m.DrugMasterPage)),
  prnIntervalReview: screen(() => import('./medicines/PrnIntervalReview').then(m => m.PrnIntervalReview)),
  emailSettings: screen(() =>
    import('./emails/PharmacyEmailSettingsPage').then(m => m.PharmacyEmailSettingsPage),
  ),
};
