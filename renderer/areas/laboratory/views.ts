import { IconCalendarTime, IconPackages, IconScan, IconSend } from '@tabler/icons-react';
import { areaViews, given } from '#ui/shell/areaViews';
import type { LabOrder } from './services/labOrder';

declare module '#ui/shell/views' {
  interface Views {
    bloodBank: NoOptions;
    externalDiagnostics: NoOptions;
    'imaging-requests': NoOptions;
    'incoming-requests': NoOptions;
    integration: NoOptions;
    'lab-email-settings': NoOptions;
    labAnalytics: NoOptions;
    labBilling: NoOptions;
    labCalendar: NoOptions;
    labEquipment: NoOptions;
    labInventory: NoOptions;
    /** The patient behind a request. */
    labPatientDetails: { request: LabOrder };
    labPatients: NoOptions;
    labStaff: NoOptions;
    mpi: NoOptions;
    providerCatalog: NoOptions;
    providers: NoOptions;
    qualityControl: NoOptions;
    'result-dispatch': NoOptions;
    'results-dispatch': NoOptions;
    'sample-collections': NoOptions;
    tracking: NoOptions;
    worklists: NoOptions;
  }
}

const imagingRequests = () =>
  import('./imaging/requests/ImagingRequestsSection').then(m => m.ImagingRequestsSection);
const externalDiagnostics = () =>
  import('./external/ExternalDiagnosticsPage').then(m => m.ExternalDiagnosticsPage);

export const views = areaViews({
  dashboard: {
    label: 'Dashboard',
    icon: 'dashboard-square-01-dark.svg',
    iconActive: 'dashboard-square-01.svg',
    for: ['laboratory', 'radiology'],
    open: () => import('./home/LabHome').then(m => m.LabHome),
    early: true,
    // Whoever is led home there finds the worklist.
    but: { radiology: { label: undefined, open: imagingRequests } },
  },
  'incoming-requests': {
    label: 'Test requests',
    icon: 'Notepad.svg',
    for: ['laboratory'],
    open: () => import('./incoming/IncomingRequestsInbox').then(m => m.IncomingRequestsInbox),
  },
  'sample-collections': {
    label: 'Sample collections',
    icon: 'Flask.svg',
    for: ['laboratory'],
    open: () => import('./collection/SampleCollectionsView').then(m => m.SampleCollectionsView),
  },
  'results-dispatch': {
    label: 'Results dispatch',
    icon: IconSend,
    for: ['laboratory'],
    open: () => import('./dispatch/ResultsDispatchView').then(m => m.ResultsDispatchView),
  },
  labPatients: {
    label: 'Patients',
    icon: 'patient.svg',
    for: ['laboratory'],
    open: () => import('./patients/LabPatientHistory').then(m => m.LabPatientHistory),
  },
  labPatientDetails: {
    for: ['laboratory'],
    open: () => import('./patients/LabPatientDetail').then(m => m.LabPatientDetail),
    props: context => ({
      request: given(context, 'labPatientDetails')?.request,
      onBack: () => context.onNavigate('results-dispatch'),
    }),
    keep: (options, former) => options ?? former,
  },
  labEquipment: {
    label: 'Equipment & tests',
    icon: 'Microscope.svg',
    for: ['laboratory'],
    open: () => import('./equipment/EquipmentAndTestsView').then(m => m.EquipmentAndTestsView),
  },
  bloodBank: {
    label: 'Blood bank',
    icon: 'droplet.svg',
    for: ['laboratory'],
    open: () => import('./blood-bank/BloodBankPage').then(m => m.BloodBankPage),
  },
  // Pressed again, their entries lead from one control or invoice back to the list.
  qualityControl: {
    label: 'Quality control',
    icon: 'mt-approvals.svg',
    for: ['laboratory'],
    open: () => import('./quality-control/QualityControlPage').then(m => m.QualityControlPage),
    afresh: () => true,
  },
  labInventory: {
    label: 'Inventory',
    icon: IconPackages,
    for: ['laboratory'],
    open: () => import('./inventory/LabInventoryPage').then(m => m.LabInventoryPage),
  },
  labStaff: {
    label: 'Staff',
    icon: 'Staff-Management.svg',
    for: ['laboratory'],
    open: () => import('./staff/LabStaffPage').then(m => m.LabStaffPage),
  },
  labCalendar: {
    label: 'Calendar',
    icon: IconCalendarTime,
    for: ['laboratory'],
    open: () => import('./calendar/LabCalendarPage').then(m => m.LabCalendarPage),
  },
  labAnalytics: {
    label: 'Analytics',
    icon: 'analytics-02.svg',
    for: ['laboratory'],
    open: () => import('./analytics/LabAnalyticsView').then(m => m.LabAnalyticsView),
  },
  labBilling: {
    label: 'Billing',
    icon: 'invoice-02.svg',
    for: ['laboratory'],
    open: () => import('./billing/LabInvoiceList').then(m => m.LabInvoiceList),
    afresh: () => true,
  },
  'lab-email-settings': {
    for: ['laboratory'],
    open: () => import('./settings/LabEmailSettingsPage').then(m => m.LabEmailSettingsPage),
    props: ({ onNavigate }) => ({ onBack: () => onNavigate('settings') }),
    toggle: true,
  },
  'imaging-requests': {
    label: 'Imaging Requests',
    icon: IconScan,
    for: ['radiology'],
    open: imagingRequests,
  },
  appointments: {
    label: 'Appointments',
    icon: 'calendar-02.svg',
    for: ['radiology'],
    open: () => import('./imaging/appointments/AppointmentsSection').then(m => m.AppointmentsSection),
  },
  'result-dispatch': {
    label: 'Results Dispatch',
    icon: IconSend,
    for: ['radiology'],
    open: () => import('./imaging/results/ResultsDispatchSection').then(m => m.ResultsDispatchSection),
  },
  settings: {
    for: ['laboratory', 'radiology'],
    open: () => import('./settings/LaboratorySettingsPage').then(m => m.LaboratorySettingsPage),
    props: ({ onUserUpdate }) => ({ onUserUpdate }),
    toggle: true,
    but: {
      radiology: {
        open: () => import('./imaging/RadiologySettingsSection').then(m => m.RadiologySettingsSection),
      },
    },
  },
  externalDiagnostics: {
    label: 'External Diagnostics',
    icon: 'Microscope.svg',
    for: ['admin'],
    open: externalDiagnostics,
    props: () => ({ initialSection: 'providers' }),
  },
  providers: { for: ['admin'], open: externalDiagnostics, props: () => ({ initialSection: 'providers' }) },
  providerCatalog: {
    for: ['admin'],
    open: externalDiagnostics,
    props: () => ({ initialSection: 'catalog' }),
  },
  integration: {
    for: ['admin'],
    open: externalDiagnostics,
    props: () => ({ initialSection: 'integration' }),
  },
  tracking: { for: ['admin'], open: externalDiagnostics, props: () => ({ initialSection: 'tracking' }) },
  worklists: { for: ['admin'], open: externalDiagnostics, props: () => ({ initialSection: 'worklists' }) },
  mpi: { for: ['admin'], open: externalDiagnostics, props: () => ({ initialSection: 'mpi' }) },
});
