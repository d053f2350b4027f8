/*
 * Shows the forecasts for one area, day and indicator, and lets the user change them. The filters
 * of the header are gathered in `filters`, which usePredictive and useScenario load from; each
 * part of the answer then goes through a rule of forecastRules or `bodyOf` into its card. Parts
 * fail one by one: `part` puts a notice above the card, or in its place, while the rest of the
 * page stays. The scenario is loaded apart from them, with its own error and reload.
 * AiInsightsCard at the end draws the recommendations.
 */
import { Alert, Button, Group, Loader, Select, Text, UnstyledButton } from '@mantine/core';
import { IconArrowLeft } from '@tabler/icons-react';
import { type ReactNode, useState } from 'react';
import { asText, type Fields, firstOf, inside, listOf } from '#core/kit/answers';
import { LoadFailed } from '#ui/data/Loaded';
import { useLoaded } from '#ui/data/useLoaded';
import { DateInput } from '#ui/inputs/DateInput';
import { PageCard } from '#ui/page/PageCard';
import { PageHeader } from '#ui/page/PageHeader';
import { areaOptions } from '../map/areaOptions';
import { rangeText } from '../map/mapRules';
import { surveillanceApiClient } from '../services/surveillanceApiClient';
import { isoDateFromToday } from '../services/surveillanceDays';
import { maySurveillance } from '../services/surveillanceRights';
import { AiInsightsModal, PredictiveKpiCard, PredictiveOutbreakRiskCard } from '../shared/PredictiveCards';
import { useAreaChoice } from '../shared/useAreaChoice';
import { useCountryBoundaries } from '../shared/useCountryBoundaries';
import { useGeoScope } from '../shared/useGeoScope';
import { INSIGHT_LEVELS } from '../vocabulary';
import { AnomalyDetectionCard } from './AnomalyDetectionCard';
import { BedOccupancyForecastCard } from './BedOccupancyForecastCard';
import { DemandForecastChart } from './DemandForecastChart';
import {
  anomalyPoints,
  bedRecord,
  bodyOf,
  NO_ADVICE,
  NO_CARDS,
  NO_RISK,
  outbreakRisks,
  type Recommendation,
  recommendations,
  staffingRecord,
  summaryCards,
} from './forecastRules';
import { NcdTrendForecastCard } from './NcdTrendForecastCard';
import { ScenarioModellingPanel } from './ScenarioModellingPanel';
import { StaffingForecastPanel } from './StaffingForecastPanel';
import { type PredictivePart, usePredictive, useScenario } from './usePredictive';
import './forecast.css';

/**
 * Turns rows of the server into choices for a select; `own` names the field that holds the code in
 * this kind of row. Rows A, A and B with C chosen give C, A, B, where C is the entry handed in as
 * `missing`.
 */
const options = (
  rows: readonly Fields[],
  own: string,
  chosen: string,
  missing: { value: string; label: string },
) => {
  // Mantine's Select does not take two options of one value, so the first row with a code stays
  // and later ones are dropped.
  const seen = new Set<string>();
  const found = rows.flatMap(row => {
    const value = asText(firstOf(row.code, row[own], row.id));
    // A row without any code could not be chosen and is left out. One without a name shows its
    // code.
    if (!value || seen.has(value)) return [];
    seen.add(value);
    return [{ value, label: asText(firstOf(row.name, row.label)) || value }];
  });
  // What is chosen stands among the choices, also where the server does not list it.
  return found.some(({ value }) => value === chosen) ? found : [missing, ...found];
};

/** What the forecasts of the area are made of: programme and indicator. */
function useIndicatorChoice(country: string | null) {
  // Both defaults hold before any list has come: `options` adds them as the `missing` entry until
  // the server names them.
  const [programme, setProgramme] = useState('OPD');
  const [chosen, setIndicator] = useState('OPD_VISITS');
  const programmes = useLoaded({
    choice: [country],
    load: async signal => listOf(await surveillanceApiClient.getProgrammes({}, { signal }), 'programmes'),
  });
  // The programme is part of the key, so another programme brings its own indicators.
  const indicators = useLoaded({
    choice: [country, programme],
    load: async signal =>
      listOf(
        await surveillanceApiClient.listIndicators({ programCode: programme, limit: 100 }, { signal }),
        'indicators',
      ),
  });
  // While the list is loading, has failed or is empty there are no codes, and the choice stands as
  // it is. Otherwise a choice outside the list gives way to the first code: OPD_VISITS with the
  // codes X1 and X2 gives X1. The state itself is not overwritten, so going back to the former
  // programme brings the former indicator back.
  const codes = indicators.data?.map(row => asText(firstOf(row.code, row.indicatorCode))) ?? [];
  // An indicator of another programme would answer nothing.
  const indicator = codes.length === 0 || codes.includes(chosen) ? chosen : codes[0]!;
  // `indicator` is the one that fits the programme, not the raw state; requests and labels must
  // use this one.
  return {
    programme,
    indicator,
    setProgramme,
    setIndicator,
    programmes: options(programmes.data ?? [], 'programCode', programme, {
      value: programme,
      label: programme,
    }),
    indicators: options(indicators.data ?? [], 'indicatorCode', indicator, {
      value: indicator,
      label: 'Visits',
    }),
  };
}

interface PredictiveAnalyticsPageProps {
  onBack: () => void;
}

/** What is to be expected: patients, outbreaks, staff and beds. */
export function PredictiveAnalyticsPage({ onBack }: PredictiveAnalyticsPageProps) {
  const { countryCode } = useGeoScope();
  const area = useAreaChoice();
  // Given as a function, so that today is reckoned on the first render and not on each one.
  const [date, setDate] = useState(() => isoDateFromToday());
  const [riskPeriod, setRiskPeriod] = useState('last_30_days');
  const [scenario, setScenario] = useState('Base Case');
  const indicator = useIndicatorChoice(countryCode);
  // One object for both hooks, so that the scenario and the other forecasts are about the same
  // area, day and indicator.
  const filters = {
    country: countryCode,
    date,
    region: area.region,
    district: area.district,
    programme: indicator.programme,
    indicator: indicator.indicator,
    riskPeriod,
  };
  const { geoJson } = useCountryBoundaries(countryCode);
  // Answers may name areas by code alone. Until the boundaries are there, or where they lack the
  // area or its name, the code itself is shown.
  const nameOf = (code: string) => {
    const areas = geoJson?.type === 'FeatureCollection' ? geoJson.features : [];
    return asText(areas.find(({ properties }) => properties?.code === code)?.properties?.name) || code;
  };
  const loaded = usePredictive(filters);
  // Its answer feeds two panels, the staffing forecast and the scenarios. A new scenario does not
  // enter `filters`, so it asks nothing new of the other parts.
  const scenarios = useScenario(filters, scenario);
  const parts = loaded.data;
  // Undefined both before the first load and for a part that has no answer; the rules below are
  // handed it as it is.
  const answerOf = (name: PredictivePart) => parts?.[name].answer;

  /** A card, or why it is missing: an empty one would read as "nothing unusual". `isTold`: others know of it too. */
  const part = (
    name: PredictivePart,
    what: string,
    children: ReactNode,
    isTold = answerOf(name) !== undefined,
  ) => {
    // A part that failed but still has an earlier answer shows both the notice and the card, and
    // the notice says "refreshed". Without an answer the notice stands alone, unless `isTold` says
    // that other answers fill the card. A part that did not fail is drawn even when it is empty.
    // "Try again" reloads the parts together, not this one alone.
    const isFailed = parts?.[name].failed;
    return (
      <>
        {isFailed && (
          <Alert color="red" role="alert" p="xs" mb="xs">
            {what} could not be {answerOf(name) === undefined ? 'loaded' : 'refreshed'}.{' '}
            <Button
              size="compact-xs"
              variant="subtle"
              color="red"
              loading={loaded.refreshing}
              onClick={loaded.reload}
            >
              Try again
            </Button>
          </Alert>
        )}
        {(isTold || !isFailed) && children}
      </>
    );
  };

  // Called as a function and not used as a component: a component defined in here would be a new
  // one on every render, and the panels below would lose their state each time.
  const body = () => {
    // An error counts here only while there is nothing to show; once parts are there, their own
    // notices speak. The header stands outside, so the filters can be changed in either case.
    if (!parts)
      return loaded.error ? (
        <LoadFailed error={loaded.error} what="The forecasts could not be loaded." onRetry={loaded.reload} />
      ) : (
        <Group justify="center" py={120} role="status">
          <Loader size="sm" />
          <Text>Loading predictive analytics…</Text>
        </Group>
      );
    // Falls back to the code where no choice matches it.
    const labelOf = (choices: readonly { value: string; label: string }[], value: string) =>
      choices.find(each => each.value === value)?.label ?? value;
    // Names programme and indicator in words, for the demand chart and the scenario panel alike.
    const subject = `${labelOf(indicator.programmes, indicator.programme)}, ${labelOf(indicator.indicators, indicator.indicator)}`;
    const forecast = answerOf('forecast');
    // The fields may lie at the top of the answer or one level down under `data`; the top goes
    // first.
    const inForecast = (name: string) => firstOf(inside(forecast)[name], inside(inside(forecast).data)[name]);
    // The tiles draw on four answers. If the summary fails and another answer still yields a card,
    // the tiles stay, with the notice above them; that is why `cards.length > 0` is handed to
    // `part`.
    const cards = summaryCards({
      summary: answerOf('summary'),
      forecast,
      staffing: answerOf('staffing'),
      trend: answerOf('trend'),
    });
    const risks = outbreakRisks(answerOf('risk'), nameOf);
    // The days the risk was reckoned for are taken from the answer, not from the period chosen.
    const { from, to } = inside(bodyOf(answerOf('risk')));
    const riskDays = rangeText({ from: asText(from), to: asText(to) });
    // Made from the insights and the outbreak risk together, so advice can be there even when the
    // insights failed.
    const advice = recommendations(answerOf('insights'), answerOf('risk'), nameOf);
    // The placeholders NO_CARDS, NO_RISK and NO_ADVICE fill a card whose answer held nothing, and
    // `part` decides whether the card is drawn at all. Where no districts are listed, the select
    // of the demand chart offers the regions instead, with the region as its value. Reports can be
    // generated only with the right to decide: without it the panel gets no handler.
    return (
      <>
        {part(
          'summary',
          'The summary',
          <div className="fc-tiles">
            {(cards.length > 0 ? cards : NO_CARDS).map(card => (
              <PredictiveKpiCard key={card.icon} {...card} />
            ))}
          </div>,
          cards.length > 0,
        )}
        <div className="fc-page">
          <div data-wide>
            {part(
              'forecast',
              'The demand forecast',
              <DemandForecastChart
                subject={subject}
                forecasts={inForecast('forecasts')}
                model={inForecast('model')}
                baseline={inForecast('baseline')}
                outbreakRisk={inForecast('outbreakRisk')}
                districts={area.districts.length > 0 ? area.districts : area.regions}
                districtCode={area.district || (area.districts.length > 0 ? '' : area.region)}
                onDistrictChange={code => {
                  // The select is disabled as well; this keeps the rule even if the chart should
                  // call back.
                  if (area.isDistrictLocked) return;
                  // Must test the same thing as `districts` and `districtCode` above, or the code
                  // of a region would be set as a district.
                  if (area.districts.length > 0) area.setDistrict(code);
                  else area.setRegion(code);
                }}
                locked={area.isDistrictLocked}
              />,
            )}
          </div>
          <div>
            {part(
              'risk',
              'The outbreak risk',
              <PredictiveOutbreakRiskCard
                risks={risks.length > 0 ? risks : [NO_RISK]}
                period={riskPeriod}
                days={riskDays}
                onPeriodChange={setRiskPeriod}
              />,
            )}
          </div>
          <div>
            {part(
              'anomalies',
              'The anomalies',
              <AnomalyDetectionCard data={anomalyPoints(answerOf('anomalies'), answerOf('trend'))} />,
            )}
          </div>
          <div data-wide>
            {part(
              'staffing',
              'The staffing forecast',
              <StaffingForecastPanel
                staffingForecast={staffingRecord(answerOf('staffing'))}
                scenarios={bodyOf(scenarios.data)}
              />,
            )}
          </div>
          <div data-wide>
            {Boolean(scenarios.error) && (
              <LoadFailed
                error={scenarios.error}
                what="The scenario could not be loaded."
                onRetry={scenarios.reload}
              />
            )}
            <ScenarioModellingPanel
              activeScenario={scenario}
              onScenarioChange={setScenario}
              subject={subject}
              scenarios={bodyOf(scenarios.data)}
              onGenerateReport={
                maySurveillance('decide')
                  ? request => surveillanceApiClient.generateReports({ ...request })
                  : undefined
              }
              waiting={scenarios.loading ? 'Reckoning…' : undefined}
            />
          </div>
          <div>
            {part(
              'ncd',
              'The trend of chronic diseases',
              <NcdTrendForecastCard
                ncdForecast={bodyOf(answerOf('ncd'))}
                predictive={bodyOf(answerOf('trend'))}
              />,
            )}
          </div>
          <div>
            {part(
              'beds',
              'The bed occupancy',
              <BedOccupancyForecastCard bed={bedRecord(answerOf('beds'))} />,
            )}
          </div>
          <div data-wide>
            {part(
              'insights',
              'The recommendations',
              <AiInsightsCard insights={advice.length > 0 ? advice : [NO_ADVICE]} />,
              advice.length > 0,
            )}
          </div>
        </div>
      </>
    );
  };

  // Compared anew on each render: a page left open past midnight offers Reset, as its day is no
  // longer today.
  const isToday = date === isoDateFromToday();
  // An emptied date field is ignored, so a date is always set. The district waits for a region,
  // since its choices belong to one. Programme and indicator pass on a code only if there is one,
  // while region and district turn none into the empty code for all.
  return (
    <>
      <PageHeader
        title={
          <Button variant="subtle" px={8} leftSection={<IconArrowLeft size={18} />} onClick={onBack}>
            Back to Facilities
          </Button>
        }
      >
        <DateInput
          aria-label="Date"
          value={date}
          onChange={event => event.target.value && setDate(event.target.value)}
          w={152}
        />
        <Select
          aria-label="Region"
          w={140}
          allowDeselect={false}
          disabled={area.isRegionLocked}
          data={[{ value: '', label: 'All Regions' }, ...areaOptions(area.regions, 'region')]}
          value={area.region}
          onChange={code => area.setRegion(code ?? '')}
        />
        <Select
          aria-label="District"
          w={150}
          allowDeselect={false}
          disabled={area.isDistrictLocked || !area.region}
          data={[{ value: '', label: 'All Districts' }, ...areaOptions(area.districts, 'district')]}
          value={area.district}
          onChange={code => area.setDistrict(code ?? '')}
        />
        <Select
          aria-label="Programme"
          w={150}
          allowDeselect={false}
          data={indicator.programmes}
          value={indicator.programme}
          onChange={code => code && indicator.setProgramme(code)}
        />
        <Select
          aria-label="Indicator"
          w={150}
          allowDeselect={false}
          data={indicator.indicators}
          value={indicator.indicator}
          onChange={code => code && indicator.setIndicator(code)}
        />
        {(area.isChosen || !isToday) && (
          <Button
            variant="subtle"
            onClick={() => {
              // Day and area go back; programme, indicator, risk period and scenario stay as
              // chosen.
              setDate(isoDateFromToday());
              area.clear();
            }}
          >
            Reset
          </Button>
        )}
      </PageHeader>
      {body()}
    </>
  );
}

/** What to do about it, in a few sentences. */
export function AiInsightsCard({ insights }: { insights: readonly Recommendation[] }) {
  // One state for both ways in: "View all" and a click on any single entry open the same window
  // with the whole list.
  const [isOpen, setIsOpen] = useState(false);
  // The window exists only while it is open, so it starts afresh each time. `level` must be a key
  // of INSIGHT_LEVELS, which gives the dot its colour and label. Title and text together are the
  // React key, so two entries may share a title but not both.
  return (
    <PageCard
      title="AI insights & recommendations"
      tools={
        <Button size="xs" variant="default" onClick={() => setIsOpen(true)}>
          View all
        </Button>
      }
    >
      {insights.map(({ level, title, desc }) => (
        <UnstyledButton key={`${title} ${desc}`} className="fc-advice" onClick={() => setIsOpen(true)}>
          <i style={{ background: INSIGHT_LEVELS[level].color }} title={INSIGHT_LEVELS[level].label} />
          <b>{title}</b>
          <span>{desc}</span>
        </UnstyledButton>
      ))}
      {isOpen && <AiInsightsModal insights={insights} onClose={() => setIsOpen(false)} />}
    </PageCard>
  );
}
