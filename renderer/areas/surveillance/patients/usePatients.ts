import { useState } from 'react';
import { asText, expectAnswer, expectList, type Fields, isRecord, listOf } from '#core/kit/answers';
import { getFacilityId, type StoredSessionUser } from '#core/session/sessionStore';
import { useLoaded } from '#ui/data/useLoaded';
import { askNewAlerts, FIGURES_EVERY_MS } from '../services/overviewFigures';
import { surveillanceApiClient as client } from '../services/surveillanceApiClient';
import { isoDateFromToday } from '../services/surveillanceDays';
import { alertsInAll } from '../shared/counts';
import { useGeoScope } from '../shared/useGeoScope';
import {
  activeAlerts,
  activitySeries,
  causeRows,
  flowDay,
  flowSeries,
  flowStages,
  incidencePoints,
  mixSlices,
  riskRows,
} from './patientRules';
import { birthRow, deathRow, nicuCard, patientRow, registerPage } from './registerRules';
import type { BirthTab, DeathTab, PatientTab } from './registers';

const TYPES: Record<PatientTab, string> = {
  'IPD Patients': 'IPD',
  'OPD Patients': 'OPD',
  'ED Patients': 'ED',
};

/** What one register is asked for. */
function useRegisterChoice<Tab extends string>(first: Tab, ownRegion: string) {
  const [choice, setChoice] = useState({
    tab: first,
    region: ownRegion,
    facilityType: '',
    search: '',
    page: 1,
  });
  const change = (changes: Partial<typeof choice>) =>
    setChoice(before => ({ ...before, page: 1, ...changes }));
  return {
    ...choice,
    /** For requests; what is not chosen is left out. */
    query: {
      page: choice.page,
      limit: 10,
      ...(choice.search && { search: choice.search }),
      ...(choice.region && { regionCode: choice.region }),
      ...(choice.facilityType && { facilityType: choice.facilityType }),
    },
    change,
  };
}

export function usePatients(user: StoredSessionUser) {
  const { countryCode, ownRegion, isRegionLocked } = useGeoScope();
  const facilityId = getFacilityId() ?? (asText(user.facilityId) || asText(user.hospitalId));
  const place = [countryCode, facilityId];
  const own = { ...(ownRegion && { regionCode: ownRegion }), ...(facilityId && { facilityId }) };
  const period = { from: isoDateFromToday(-29), to: isoDateFromToday() };

  const summary = useLoaded({
    choice: place,
    every: FIGURES_EVERY_MS,
    load: async signal => expectAnswer(await client.getPatientSummary({ ...own, ...period }, { signal })),
  });
  const activity = useLoaded({
    choice: place,
    every: FIGURES_EVERY_MS,
    load: async signal =>
      activitySeries(
        expectAnswer(await client.getPatientActivityChart({ ...own, ...period, days: 30 }, { signal })),
      ),
  });
  const alerts = useLoaded({
    choice: place,
    every: FIGURES_EVERY_MS,
    load: async signal => {
      const answer = await askNewAlerts({ signal });
      const cards = expectList(answer, 'cards', 'alerts');
      return { rows: activeAlerts({ cards }), total: alertsInAll(answer, true) };
    },
  });
  const mix = useLoaded({
    choice: place,
    every: FIGURES_EVERY_MS,
    load: async signal =>
      mixSlices(expectAnswer(await client.getDiseaseMix({ ...own, ...period }, { signal }))),
  });
  const nicu = useLoaded({
    choice: place,
    every: FIGURES_EVERY_MS,
    load: async signal => {
      const answer = await client.getNicuDashboard({ facilityId, limit: 200 }, { signal });
      return registerPage(answer, 'patients', record => nicuCard(record)).rows;
    },
  });

  const regions = useLoaded({
    choice: [countryCode],
    load: async signal =>
      listOf<Fields>(await client.getRegions({}, { signal }), 'regions', 'districts').filter(isRecord),
  });
  // Risks are told by district; people know them by their names.
  const districts = useLoaded({
    choice: [countryCode],
    remember: 'surveillance district names',
    load: async signal =>
      new Map(
        listOf(await client.getDistricts(undefined, { signal }), 'districts')
          .filter(isRecord)
          .map(each => [asText(each.code), asText(each.name)]),
      ),
  });

  const [flowType, setFlowType] = useState('');
  const flow = useLoaded({
    choice: [...place, flowType],
    every: FIGURES_EVERY_MS,
    load: async signal => {
      const type = flowType && { facilityType: flowType };
      const answer = expectAnswer(await client.getPatientFlow({ facilityId, ...type }, { signal }));
      const series = await client.getPatientFlowSeries(
        { ...(facilityId && { facilityId }), ...type, days: 30 },
        { signal },
      );
      return { stages: flowStages(answer), day: flowDay(answer), series: flowSeries(series) };
    },
  });
  const [incidenceType, setIncidenceType] = useState('');
  const incidence = useLoaded({
    choice: [...place, incidenceType],
    every: FIGURES_EVERY_MS,
    load: async signal =>
      incidencePoints(
        expectAnswer(
          await client.getDiseaseIncidence(
            {
              programCodes: ['NCD', 'COMMUNICABLE', 'MCH'],
              period: 'last_30_days',
              ...(incidenceType && { facilityType: incidenceType }),
            },
            { signal },
          ),
        ),
      ),
  });
  const [riskPeriod, setRiskPeriod] = useState('this_month');
  const risks = useLoaded({
    choice: [...place, riskPeriod],
    every: FIGURES_EVERY_MS,
    load: async signal =>
      riskRows(expectAnswer(await client.getOutbreakRisk({ facilityId, period: riskPeriod }, { signal }))),
  });
  const [causePeriod, setCausePeriod] = useState('this_month');
  const causes = useLoaded({
    choice: [...place, causePeriod],
    every: FIGURES_EVERY_MS,
    load: async signal =>
      causeRows(expectAnswer(await client.getCauseOfDeath({ facilityId, period: causePeriod }, { signal }))),
  });

  const patients = useRegisterChoice<PatientTab>('IPD Patients', ownRegion ?? '');
  const patientRows = useLoaded({
    choice: place,
    view: [patients.tab, patients.region, patients.facilityType, patients.page, patients.search],
    load: async signal =>
      registerPage(
        await client.getPatients({ ...patients.query, type: TYPES[patients.tab], facilityId }, { signal }),
        'patients',
        patientRow,
      ),
  });
  const births = useRegisterChoice<BirthTab>('Overview', ownRegion ?? '');
  const birthRows = useLoaded({
    choice: place,
    view: [births.region, births.facilityType, births.page, births.search],
    load: async signal =>
      registerPage(
        await client.getBirthRegistry({ ...births.query, ...(facilityId && { facilityId }) }, { signal }),
        'births',
        record => birthRow(record),
      ),
  });
  const deaths = useRegisterChoice<DeathTab>('All', ownRegion ?? '');
  const deathRows = useLoaded({
    choice: [countryCode],
    view: [deaths.tab, deaths.region, deaths.facilityType, deaths.page, deaths.search],
    load: async signal =>
      registerPage(
        await client.getDeathRegistry(
          { ...deaths.query, ...(deaths.tab !== 'All' && { type: deaths.tab }) },
          { signal },
        ),
        'deaths',
        deathRow,
      ),
  });

  return {
    period,
    isRegionLocked,
    summary,
    activity,
    alerts: { ...alerts, loading: alerts.loading || districts.loading },
    mix,
    nicu,
    regions: regions.data ?? [],
    districts,
    flow: { ...flow, type: flowType, choose: setFlowType },
    incidence: { ...incidence, type: incidenceType, choose: setIncidenceType },
    // A code becomes a name in place, and pushes aside what stands behind it.
    risks: {
      ...risks,
      loading: risks.loading || districts.loading,
      period: riskPeriod,
      choose: setRiskPeriod,
    },
    causes: { ...causes, period: causePeriod, choose: setCausePeriod },
    patients: { ...patients, from: patientRows },
    births: { ...births, from: birthRows },
    deaths: { ...deaths, from: deathRows },
  };
}
