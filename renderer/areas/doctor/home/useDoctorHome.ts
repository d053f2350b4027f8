/*
 * Loads the parts of the doctor's home page and returns them side by side, so that one failing
 * part does not take the others with it. The worklist comes first and is completed by its further
 * pages; the ids of all these patients then decide which images, appointments and tasks belong to
 * the doctor. That matching is done while rendering, on data already loaded, so a growing list of
 * patients needs no new requests for it. Where the patients are still unknown, an uncertain answer
 * is held back rather than shown as empty.
 */
import { useMemo } from 'react';
import { externalOrderTrackingService } from '#areas/laboratory/services/externalOrderTrackingService';
import { getLastAddedPatient, PLACEHOLDER_AVATAR } from '#areas/patients/shared/lastAddedPatient';
import { referralsService } from '#areas/referrals/services/referralsService';
import { dashboardAnalyticsService } from '#areas/reports/services/dashboardAnalyticsService';
import { type ClinicalTask, patientIdOf } from '#areas/tasks/services/clinicalTask';
import { idOf } from '#core/kit/answers';
import { getFacilityId } from '#core/session/sessionStore';
import { NOW_AND_THEN, useLoaded } from '#ui/data/useLoaded';
import { consultationRequestsService } from '../services/consultationRequestsService';
import { doctorDashboardService } from '../services/doctorDashboardService';
import {
  isAssignedTo,
  readOpenTasks,
  readRestOfWorklist,
  readSchedule,
  readTotalPatients,
  readWorklist,
  WORKLIST_PAGE,
} from '../services/doctorReads';
import { rowIdOf } from '../services/encounterRow';
import { type DoctorPatient, doctorPatientOf } from '../services/worklistRow';
import { consultationStatusOf } from '../vocabulary';
import {
  externalCritical,
  labCritical,
  MOST_REFERRALS,
  referralRow,
  scheduleOf,
  weeklyActivity,
} from './homeRules';
import { ownImaging, readCriticalImages } from './imagingCriticals';
import { useDoctorSection } from './useDoctorSection';

/**
 * Shared by the parts that depend on the doctor's patients, so that lists and counts follow the
 * same changes.
 */
const PATIENTS = ['patients', 'encounters', 'admissions', 'emergency', 'visits', 'care-assignments'];
/** Whoever is in danger must not wait for the next look at everything else. */
const CRITICAL_EVERY = 20_000;
/** The card counts them and shows them all: a short list would hide somebody in danger. */
const MOST_CRITICAL = 100;
/**
 * Compared with the result of `consultationStatusOf`, not with the status as the server wrote it.
 */
const OPEN_CONSULTATIONS = ['pending', 'under_review', 'accepted'];

/** Whoever was just registered here has a photo that the server may not give back yet. */
function withFreshPhoto(rows: readonly DoctorPatient[]): DoctorPatient[] {
  const added = getLastAddedPatient();
  const photo = added?.avatar;
  // The placeholder is no photo and must not replace one that the server did send.
  if (!photo || photo === PLACEHOLDER_AVATAR) return [...rows];
  // Only the row of the new patient is copied and changed; where the ids do not match, the row is
  // passed on as it is.
  return rows.map(row => (rowIdOf(row) === idOf(added) ? { ...row, avatar: photo } : row));
}

/**
 * The doctor's day, each part with its own outcome. A connection carries few requests at a time: the patients, and what is
 * critical, are asked for first.
 */
export function useDoctorHome(doctorId: string, staffUserId?: string) {
  const worklist = useDoctorSection(doctorId, 'patients', {
    // Page 1 alone, so that the first patients can be shown before the others have arrived.
    load: async signal => withFreshPhoto(await readWorklist(doctorId, 1, signal)),
    changes: PATIENTS,
  });
  const stats = useDoctorSection(doctorId, 'doctorStats', {
    load: signal => doctorDashboardService.getDoctorStats(doctorId, {}, signal),
    changes: [...PATIENTS, 'appointments', 'clinical-tasks'],
    every: NOW_AND_THEN,
  });

  // A full first page is the only sign that there may be more. A list that ends exactly there
  // causes one reading of the rest that may bring nothing.
  const hasMore = (worklist.data?.length ?? 0) >= WORKLIST_PAGE;
  const rest = useLoaded({
    choice: [doctorId],
    when: hasMore,
    load: signal => readRestOfWorklist(doctorId, signal),
    changes: PATIENTS,
  });
  // The rest counts only while the first page is full; otherwise pages loaded earlier would still
  // be appended after the list has become shorter. The memo keeps the same array between renders,
  // on which the set of ids and the schedule depend.
  const patients = useMemo(
    () => [...(worklist.data ?? []), ...(hasMore ? (rest.data ?? []) : [])],
    [worklist.data, rest.data, hasMore],
  );
  const patientIds = useMemo(() => new Set(patients.map(rowIdOf)), [patients]);

  const labCriticals = useDoctorSection(doctorId, 'criticalResults', {
    load: async signal => {
      // Read at each load and not once per render, so a request uses the facility chosen at that
      // time.
      const query = { facilityId: getFacilityId() ?? undefined };
      const alerts = await doctorDashboardService.getCriticalLabAlerts(doctorId, query, signal);
      // An alert without an id could not be acknowledged, and one already acknowledged is no
      // longer open.
      return alerts.filter(alert => alert.id && !alert.acknowledgedAt).map(labCritical);
    },
    changes: ['lab-results'],
    every: CRITICAL_EVERY,
  });
  const externalCriticals = useDoctorSection(doctorId, 'externalCriticals', {
    load: async signal => {
      const { rows, aiTriageSummary } = await externalOrderTrackingService.getPendingCriticals(signal);
      // Unlike the laboratory's part, the data here is an object, because the summary comes with
      // the same answer as the items.
      return { items: rows.map(externalCritical), summary: aiTriageSummary };
    },
    changes: ['diagnostic-orders'],
    every: CRITICAL_EVERY,
  });
  const images = useDoctorSection(doctorId, 'imagingCriticals', {
    load: readCriticalImages,
    changes: ['imaging-requests'],
  });
  // Filtered here and not while loading, so that images appear for patients who arrive with later
  // pages.
  const ownImages = images.data && ownImaging(images.data, doctorId, patientIds);
  // A colleague may have asked for the picture of a patient: while nobody knows the patients, none found is not "none".
  const isUnsure = !worklist.data && ownImages?.length === 0;
  // Images that name the doctor are shown even before the patients are known; only an empty result
  // is withheld. The error of the worklist is passed on in that case, because it is then the
  // reason why no answer can be given.
  const imagingCriticals = {
    ...images,
    data: isUnsure ? undefined : ownImages,
    error: images.error ?? (worklist.data ? null : worklist.error),
  };
  const total = useDoctorSection(doctorId, 'totalPatients', {
    load: signal => readTotalPatients(doctorId, signal),
    changes: PATIENTS,
    every: NOW_AND_THEN,
  });
  const criticalPatients = useDoctorSection(doctorId, 'criticalPatients', {
    load: async signal => {
      const rows = await doctorDashboardService.getDoctorCriticalPatients(
        doctorId,
        { limit: MOST_CRITICAL },
        signal,
      );
      return rows.map(doctorPatientOf);
    },
    changes: PATIENTS,
  });
  const scheduleRows = useDoctorSection(doctorId, 'schedule', {
    load: signal => readSchedule(doctorId, signal),
    changes: ['appointments', 'schedule-events'],
    every: NOW_AND_THEN,
  });
  // Stays undefined until the appointments are there, which keeps "not loaded" apart from an empty
  // day. It is worked out again when further patients arrive, as their appointments with others
  // then belong to it.
  const planned = useMemo(
    () =>
      scheduleRows.data &&
      scheduleOf(scheduleRows.data, { doctorId, facilityId: getFacilityId() ?? undefined, patientIds }),
    [scheduleRows.data, doctorId, patientIds],
  );
  const schedule = { ...scheduleRows, data: planned };
  const openTasks = useDoctorSection(doctorId, 'tasks', {
    // Tasks may be assigned to either id, the doctor's or that of the staff user, so both are
    // needed here and in `isOwnTask`.
    load: signal => readOpenTasks(doctorId, staffUserId, signal),
    changes: ['clinical-tasks'],
  });
  const isOwnTask = (task: ClinicalTask) => isAssignedTo(task, [doctorId, staffUserId]);
  // Those of the own patients count, too.
  const needsPatients = !worklist.data && openTasks.data?.some(task => !isOwnTask(task));
  // If all open tasks are the doctor's own, they are shown without waiting for the patients. A
  // single one assigned otherwise holds back the whole list, since a shortened one would look
  // complete; loading and error are then borrowed from the worklist as well.
  const tasks = {
    ...openTasks,
    loading: openTasks.loading || (needsPatients === true && worklist.loading),
    error: openTasks.error ?? (needsPatients ? worklist.error : null),
    data: needsPatients
      ? undefined
      : openTasks.data?.filter(task => isOwnTask(task) || patientIds.has(patientIdOf(task))),
  };
  const referrals = useDoctorSection(doctorId, 'referrals', {
    load: async signal => {
      const answer = await referralsService.getInbox({ status: 'open', limit: MOST_REFERRALS }, signal);
      return answer.rows.map(referralRow);
    },
    changes: ['referrals'],
    every: NOW_AND_THEN,
  });
  const consultations = useDoctorSection(doctorId, 'consultations', {
    load: async signal => {
      const rows = await consultationRequestsService.getAll({ requestingDoctorId: doctorId }, signal);
      // The request narrows by doctor only, so closed consultations are removed here.
      return rows.filter(row => OPEN_CONSULTATIONS.includes(consultationStatusOf(row.status)));
    },
    changes: ['consultation-requests'],
    every: NOW_AND_THEN,
  });
  // Decides whether `activity` below is loaded at all: it waits while this part has neither data
  // nor an error, and stays idle once there are days to show.
  const week = useDoctorSection(doctorId, 'patientOverview', {
    load: signal => doctorDashboardService.getPatientOverview({}, signal),
  });
  // The appointments of the week stand in where the server has no count of patients.
  const activity = useLoaded({
    choice: [doctorId],
    when: week.data ? week.data.length === 0 : Boolean(week.error),
    // Revenue is left out of the request, as `weeklyActivity` reads only labels and appointments.
    load: async signal =>
      weeklyActivity(
        await dashboardAnalyticsService.getAnalyticsCharts({ period: 'weekly' }, signal, {
          withRevenue: false,
        }),
      ),
  });
  const risk = useLoaded({
    choice: [doctorId],
    load: signal => doctorDashboardService.getRiskSummary({}, signal),
    changes: ['patients'],
    every: NOW_AND_THEN,
  });

  // `worklist` carries the outcome of the first page, while `patients` is the joined list; whoever
  // counts the latter has to look at `isPart`, too.
  return {
    worklist,
    rest,
    patients,
    /** More are on their way, or could not be loaded. */
    isPart: hasMore && !rest.data,
    stats,
    total,
    labCriticals,
    externalCriticals,
    imagingCriticals,
    criticalPatients,
    schedule,
    tasks,
    referrals,
    consultations,
    week,
    activity,
    risk,
  };
}

/**
 * Derived from the hook, so a part added to its result is in the type at once.
 */
export type DoctorHome = ReturnType<typeof useDoctorHome>;
