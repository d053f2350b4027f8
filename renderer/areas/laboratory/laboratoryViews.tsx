/*
 * Ties the laboratory's view names to the screens they draw, and declares which options a view may
 * be opened with. The declaration serves the type check alone; the table is what exists at run
 * time, and its entries add props, or rules for a repeated visit, where a screen needs them.
 */
import { given, type ViewTable, view, visits } from '#ui/shell/viewTable';
import { bloodBankScreens } from './blood-bank/screens';
import { laboratoryScreens } from './screens';
import type { LabOrder } from './services/labOrder';

/**
 * This merges into the shell's own Views interface instead of replacing it. Record<never, never>
 * stands for a view that names no options; labPatientDetails is the one here that requires
 * something, the request.
 */
declare module '#ui/shell/views' {
  interface Views {
    'incoming-requests': Record<never, never>;
    'sample-collections': Record<never, never>;
    'results-dispatch': Record<never, never>;
    labPatients: Record<never, never>;
    /** The patient behind a request. */
    labPatientDetails: { request: LabOrder };
    labEquipment: Record<never, never>;
    bloodBank: Record<never, never>;
    qualityControl: Record<never, never>;
    labInventory: Record<never, never>;
    labStaff: Record<never, never>;
    labCalendar: Record<never, never>;
    labAnalytics: Record<never, never>;
    labBilling: Record<never, never>;
    'lab-email-settings': Record<never, never>;
  }
}

export const views: ViewTable = {
  dashboard: view(laboratoryScreens.home),
  'incoming-requests': view(laboratoryScreens.incomingRequests),
  'sample-collections': view(laboratoryScreens.sampleCollections),
  'results-dispatch': view(laboratoryScreens.resultsDispatch),
  labPatients: view(laboratoryScreens.patientHistory),
  labPatientDetails: view(laboratoryScreens.patientDetail, {
    // Without given options the request is undefined, so the screen has to bear that.
    props: context => ({
      request: given(context, 'labPatientDetails')?.request,
      onBack: () => context.onNavigate('results-dispatch'),
    }),
    // Opened with another request, the view takes the new one; opened without options, it stays
    // with the request it had.
    keep: (options, former) => options ?? former,
  }),
  labEquipment: view(laboratoryScreens.equipmentAndTests),
  bloodBank: view(bloodBankScreens.bloodBank),
  // Pressed again, their entries lead from one control or invoice back to the list.
  qualityControl: view(laboratoryScreens.qualityControl, {
    fresh: visits('qualityControl'),
    afresh: () => true,
  }),
  labInventory: view(laboratoryScreens.inventory),
  labStaff: view(laboratoryScreens.staff),
  labCalendar: view(laboratoryScreens.calendar),
  labAnalytics: view(laboratoryScreens.analytics),
  labBilling: view(laboratoryScreens.billing, { fresh: visits('labBilling'), afresh: () => true }),
  settings: view(laboratoryScreens.settings, {
    props: ({ onUserUpdate }) => ({ onUserUpdate }),
    toggle: true,
  }),
  'lab-email-settings': view(laboratoryScreens.emailSettings, {
    // The way back is fixed to the settings, wherever the user came from.
    props: ({ onNavigate }) => ({ onBack: () => onNavigate('settings') }),
    toggle: true,
  }),
};
