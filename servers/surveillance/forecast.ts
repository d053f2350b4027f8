/*
 * Reckons forecasts from what facilities have reported: trends, unusual days, staff, beds and
 * short summaries. Most routes narrow the call to an area or programme, let countsOf lay out one
 * entry per day, and pass that row to helpers that only calculate: usualOf for the level, expected
 * for the days to come, riskOf and withResidual for what stands out. Beds are reckoned from
 * bedsInUse, and the insights from outbreakRisks. A day without reports stays null along the way,
 * because a zero would pull the means down.
 */
import type { Call } from '#servers/kit/routes';
import { AREAS } from '#servers/sample/surveillance/areas';
import { groupsOf } from '#servers/shared/reports/days';
import {
  bedsInUse,
  cases,
  dailySums,
  INDICATORS,
  outbreakRisks,
  sum,
} from '#servers/shared/surveillance/figures';
import { narrowed } from '#servers/shared/surveillance/narrowed';
import { addDays, daysBetween, greenwichToday, periodOf } from '#servers/shared/surveillance/period';
import { surveillance } from '#servers/shared/surveillance/routes';
import { eventsOf, facilitiesOf } from '#servers/shared/surveillance/scope';
import { staffOf } from '#servers/shared/surveillance/staff';

/**
 * Days without a report keep their entry, so a position in the list can be used as a distance in
 * days.
 */
interface DayCount {
  date: string;
  /** Null where nobody reported. */
  count: number | null;
}

/**
 * toFixed returns text, so the result is turned back into a number, which also drops trailing
 * zeros.
 */
const round = (value: number, digits = 1) => Number(value.toFixed(digits));

/** The area that a trend is asked about stands in parameters of its own. */
function inArea(call: Call): Call {
  // With any other level, or none, the call goes on unchanged and its usual parameters apply.
  const { geographyLevel, geographyCode } = call.query;
  if (geographyLevel === 'facility') return narrowed(call, { facilityId: geographyCode });
  if (geographyLevel === 'district') return narrowed(call, { districtCode: geographyCode });
  return geographyLevel === 'region' ? narrowed(call, { regionCode: geographyCode }) : call;
}

/** What was counted on each day: visits, or the events of an indicator. */
function countsOf(call: Call, days: number): DayCount[] {
  const { to } = periodOf(call, 1);
  const yesterday = addDays(greenwichToday(), -1);
  // The running day is not over: a forecast would start from its drop.
  const last = to > yesterday ? yesterday : to;
  // Both ends count: seven days up to the 10th begin on the 4th.
  const period = { from: addDays(last, 1 - days), to: last };
  const { programCode = 'OPD', indicatorCode = '' } = call.query;
  const sums = dailySums(call, period);
  if (programCode === 'OPD') return sums.map(({ date, sums: told }) => ({ date, count: told?.opd ?? null }));
  // Without an indicator, or with one whose code ends in VISITS, all events of the programme
  // count; otherwise only those of that indicator.
  const events = eventsOf(call, period.from, period.to).filter(
    event =>
      event.programCode === programCode &&
      (!indicatorCode || /VISITS$/.test(indicatorCode) || event.indicatorCode === indicatorCode),
  );
  const byDay = groupsOf(events, event => event.eventDate);
  // Whether anybody reported is taken from the daily sums, not from the events. A day with reports
  // but no such event is reckoned from an empty list instead of becoming null.
  return sums.map(({ date, sums: told }) => ({ date, count: told && cases(byDay.get(date) ?? []) }));
}

interface Usual {
  mean: number;
  stdDev: number;
  sampleSize: number;
}

function usualOf(days: readonly DayCount[]): Usual {
  // Days without a report are left out of mean, spread and sampleSize alike. The counts 4, null
  // and 8 give a mean of 6, a stdDev of 2 and a sampleSize of 2. With nothing told, the divisor of
  // 1 makes everything zero instead of NaN.
  const told = days.flatMap(({ count }) => (count === null ? [] : [count]));
  const mean = sum(told, each => each) / Math.max(1, told.length);
  const spread = sum(told, each => (each - mean) ** 2) / Math.max(1, told.length);
  return { mean, stdDev: Math.sqrt(spread), sampleSize: told.length };
}

const DISEASES = ['DENGUE', 'COMMUNICABLE', 'TB'];
const FADING = 0.85;

/** The last days go on as they differ from those before; the change fades out. */
function expected(days: readonly DayCount[], horizon: number, multiplier = 1, span = 7) {
  // Two neighbouring stretches of equal length are compared. Callers should hand over at least 2 *
  // span days, or the earlier mean rests on fewer days, or on none and is 0.
  const { mean: now } = usualOf(days.slice(-span));
  const { mean: before } = usualOf(days.slice(-2 * span, -span));
  const { stdDev } = usualOf(days.slice(-14));
  // The middles of the two stretches lie span days apart, which makes this the change per day.
  // With means of 7 and 14 over weeks it is 1.
  const perDay = (now - before) / span;
  const last = days.at(-1)?.date ?? '';
  // For that week the first day lies 3 + 0.85 steps beyond the mean, so 17.85 are projected. Each
  // further day adds 0.85 times the step before it; the steps approach 8.67, and the line levels
  // out below 22.7 instead of climbing for ever.
  return Array.from({ length: horizon }, (_, at) => {
    // The mean is that of the day in their middle.
    const steps = (span - 1) / 2 + (FADING * (1 - FADING ** (at + 1))) / (1 - FADING);
    const projected = Math.max(0, (now + perDay * steps) * multiplier);
    // The band widens with each day: its factor is 0.7 on the first and 1.7 on the nineteenth. The
    // root of the level keeps it open even where the counts have hardly varied. The lower edge
    // stops at zero.
    const width = (stdDev + Math.sqrt(now)) * (0.7 + at / 18);
    return {
      date: addDays(last, at + 1),
      projectedCount: round(projected),
      lower95: round(Math.max(0, projected - width)),
      upper95: round(projected + width),
    };
  });
}

/**
 * How many days tell where cases are going. A week levels out its own rhythm, and with it an outbreak that has just begun:
 * where the last three days lie beyond chance above their week, they count alone.
 */
function spanOf({ query }: Call, days: readonly DayCount[]): number {
  // Programmes outside DISEASES keep the week, whatever their last days look like.
  if (!DISEASES.includes(query.programCode ?? '')) return 7;
  const { mean } = usualOf(days.slice(-7));
  // The margin is twice the chance spread of a mean of three days. With a weekly mean of 12 it is
  // 2 * √4, so the last three days count alone once their mean is above 16.
  return usualOf(days.slice(-3)).mean > mean + 2 * Math.sqrt(mean / 3) ? 3 : 7;
}

/** How far the last week lies above the weeks before it. */
function riskOf(days: readonly DayCount[]) {
  // The last seven days are kept out of the usual level, or a rise would raise the measure it is
  // held against.
  const usual = usualOf(days.slice(0, -7));
  const { mean } = usualOf(days.slice(-7));
  // The rise is measured in the largest of three units, never less than 1, so small or very even
  // counts do not turn one more case into a great surprise.
  const surprise = (mean - usual.mean) / Math.max(1, usual.stdDev, Math.sqrt(usual.mean));
  // A usual mean of 9 with a stdDev of 2 and a last week of 15 give 6 / 3 = 2, a score of 68 and
  // the level high. A fall scores 0, and no rise gets beyond 96.
  const score = Math.round(96 * (1 - Math.exp(-Math.max(0, surprise) / 1.6)));
  const level = score >= 85 ? 'critical' : score >= 60 ? 'high' : score >= 30 ? 'moderate' : 'low';
  return { score, level, signal: surprise > 0.8 ? 'escalating' : surprise < -0.8 ? 'declining' : 'stable' };
}

const withResidual = (days: readonly DayCount[], usual: Usual) =>
  days.map(({ date, count }) => {
    // A day without a report gets 0 and so is never an anomaly. The divisor of at least 1 keeps an
    // even series calm: with a stdDev of 0.2, one case above the mean gives 1, not 5. Days far
    // below the mean are anomalies as well.
    const residualZ = count === null ? 0 : round((count - usual.mean) / Math.max(1, usual.stdDev), 2);
    return { date, count, residualZ, isAnomaly: Math.abs(residualZ) >= 2 };
  });

const ROLES = ['doctors', 'nurses', 'supportStaff'] as const;

interface Staffing {
  current: number;
  /** Null where nothing was reported from which it could be reckoned. */
  projected: number | null;
}

/**
 * Staff there now, and how many keep the work of each as it was in the last four weeks, should as many patients come as
 * are expected in the next two.
 */
function staffingOf(call: Call, multiplier = 1): Record<(typeof ROLES)[number], Staffing> {
  const staff = facilitiesOf(call).map(staffOf);
  // Staff is always held against visits, whatever programme the call asks about.
  const days = countsOf(narrowed(call, { programCode: 'OPD' }), 28);
  const { mean: usual } = usualOf(days);
  const coming = expected(days, 14, multiplier);
  // Expected visits per day over usual ones. If the usual level is 0 there is no ratio, and
  // undefined becomes a projected null for each role.
  const growth = usual > 0 ? sum(coming, each => each.projectedCount) / coming.length / usual : undefined;
  const ofRole = (role: (typeof ROLES)[number]): Staffing => {
    const current = sum(staff, each => each[role]);
    // Rounded up, since part of a person cannot be on duty: 21 nurses and a growth of 1.1 make
    // 23.1, hence 24.
    return { current, projected: growth === undefined ? null : Math.ceil(current * growth) };
  };
  return { doctors: ofRole('doctors'), nurses: ofRole('nurses'), supportStaff: ofRole('supportStaff') };
}

function missingIn(roles: ReturnType<typeof staffingOf>): number | null {
  // Each role is reckoned by itself, so spare doctors do not make up for missing nurses. One
  // unknown role makes the whole sum unknown.
  const missing = ROLES.map(role => roles[role]).map(({ current, projected }) =>
    projected === null ? null : Math.max(0, projected - current),
  );
  return missing.includes(null) ? null : sum(missing, each => each ?? 0);
}

function bedsOf(call: Call) {
  // Fourteen days, with today as the last of them.
  const fortnight = { from: addDays(greenwichToday(), -13), to: greenwichToday() };
  // Beds of whoever has not told for days count no more than their patients do.
  const { occupied: now, beds: ceiling } = bedsInUse(call, {
    from: addDays(fortnight.to, -2),
    to: fortnight.to,
  });
  const past = dailySums(call, fortnight).map(({ date, sums }) => ({
    date,
    kind: 'actual',
    // Who reports a day late still has the patients of yesterday.
    occupied: sums && bedsInUse(call, { from: addDays(date, -2), to: date }).occupied,
  }));
  const told = past.flatMap(({ occupied }) => occupied ?? []);
  // The daily rise since the first day told, at least 0.2. The floor keeps the division by growth
  // below from meeting zero, and lets the forecast rise slowly even where fewer beds are in use
  // than before.
  const growth = Math.max(0.2, (now - (told[0] ?? now)) / Math.max(1, told.length));
  // No forecast day goes above the number of beds there are.
  const coming = Array.from({ length: Number(call.query.horizonDays ?? 14) }, (_, at) => ({
    date: addDays(greenwichToday(), at + 1),
    kind: 'forecast',
    occupied: Math.min(ceiling, Math.round(now + growth * (at + 1))),
  }));
  // With 70 of 100 beds in use and a growth of 1 a day, the ceiling is 30 days off; anything
  // beyond a year is told as 365. Without beds the percentage is 0, as there is nothing to divide
  // by.
  return {
    points: [...past, ...coming],
    capacityCeiling: ceiling,
    utilizationPercent: ceiling === 0 ? 0 : Math.round((now * 100) / ceiling),
    daysToCeiling: Math.min(365, Math.ceil((ceiling - now) / growth)),
  };
}

/**
 * The multiplier acts on the expected cases, the staff and the score. The outbreakProgressionRate
 * is only passed on in the answer and enters no calculation here.
 */
const SCENARIOS: Record<string, { multiplier: number; outbreakProgressionRate: number }> = {
  base: { multiplier: 1, outbreakProgressionRate: 0 },
  outbreak: { multiplier: 1.9, outbreakProgressionRate: 0.08 },
  surge: { multiplier: 1.35, outbreakProgressionRate: 0 },
};

/** What is to be expected, reckoned from what the facilities have reported. */
export default surveillance(serve => {
  serve('getTrendsForecast', asked => {
    const call = inArea(asked);
    const { horizonDays = '30', baselineDays = '60', geographyLevel, geographyCode } = call.query;
    const days = countsOf(call, Number(baselineDays));
    const usual = usualOf(days);
    // The usual level is handed out rounded, while risk and forecast are reckoned from the
    // unrounded days.
    return {
      query: { geographyLevel, geographyCode },
      model: {
        type: 'Damped trend',
        baselineDays: Number(baselineDays),
        horizonDays: Number(horizonDays),
        confidenceLevel: 0.95,
      },
      baseline: { ...usual, mean: round(usual.mean, 2), stdDev: round(usual.stdDev, 2) },
      outbreakRisk: riskOf(days),
      forecasts: [
        // The expected line begins where the real one ends.
        ...days.map(({ date, count }, at) => ({
          date,
          kind: 'actual',
          actualCount: count,
          ...(at === days.length - 1 &&
            count !== null && { projectedCount: count, lower95: count, upper95: count }),
        })),
        ...expected(days, Number(horizonDays), 1, spanOf(call, days)).map(point => ({
          ...point,
          kind: 'forecast',
        })),
      ],
    };
  });

  serve('getTrendsAnomalies', asked => {
    const days = countsOf(inArea(asked), 60);
    // Shows the last 28 of 60 days, but takes the usual level from the first 46. The last
    // fortnight is thus judged by days before it, and an outbreak in it cannot hide itself by
    // raising the mean.
    return { points: withResidual(days.slice(-28), usualOf(days.slice(0, -14))) };
  });

  serve('getTrendsPredictive', asked => {
    const days = countsOf(inArea(asked), 60);
    const points = withResidual(days.slice(-28), usualOf(days.slice(0, -14)));
    // All 28 points are returned, but only strange days among the last seven are counted and raise
    // the signal.
    const strange = points.slice(-7).filter(({ isAnomaly }) => isAnomaly);
    return {
      horizonDays: Number(asked.query.horizonDays ?? 30),
      points,
      anomalyCount: strange.length,
      signals:
        strange.length > 0 ? [{ code: 'REPORTING', label: 'Reporting', message: 'More than usual' }] : [],
    };
  });

  serve('getTrendsScenarios', asked => {
    const call = inArea(asked);
    // A mode that is not in the table falls back to base.
    const scenario = SCENARIOS[call.query.mode ?? 'base'] ?? SCENARIOS.base!;
    const days = countsOf(call, 60);
    const risk = riskOf(days);
    // The root softens the multiplier: a score of 60 becomes 83 in an outbreak, where the full 1.9
    // would give 114. Base leaves the score as it is.
    const score = Math.min(99, Math.round(risk.score * Math.sqrt(scenario.multiplier)));
    const roles = staffingOf(call, scenario.multiplier);
    return {
      scenario: { ...scenario, horizonDays: 30 },
      outbreakRisk: { ...risk, score },
      forecasts: expected(days, 30, scenario.multiplier, spanOf(call, days)),
      staffing: {
        horizonDays: 12,
        roles: Object.fromEntries(
          ROLES.map(role => [role, { required: roles[role].projected, available: roles[role].current }]),
        ),
      },
    };
  });

  serve('getStaffingForecast', call => {
    const roles = staffingOf(call);
    const count = Number(call.query.horizonPeriods ?? 12);
    return {
      horizonPeriods: count,
      periods: Array.from({ length: count }, (_, at) => ({
        period: `W${at + 1}`,
        ...Object.fromEntries(
          ROLES.map(role => {
            const { current, projected } = roles[role];
            // The way from current to projected is walked in equal steps. From 10 to 16 in 12
            // periods, W6 stands at 13 and W12 reaches 16.
            const grown = projected === null ? 0 : ((projected - current) * (at + 1)) / count;
            return [role, { aiforecast: projected === null ? null : Math.round(current + grown) }];
          }),
        ),
      })),
      roleSummary: roles,
      summary: { shortfall: missingIn(roles), days: count * 7 },
    };
  });

  serve('getBedOccupancy', bedsOf);

  serve('getNcdForecast', call => {
    const { historyDays = '90', horizonDays = '30' } = call.query;
    // The empty indicatorCode makes countsOf take all events of the programme.
    const days = countsOf(narrowed(call, { programCode: 'NCD', indicatorCode: '' }), Number(historyDays));
    const usual = usualOf(days);
    // Here the usual level comes from the whole history, the judged days included. rolling7 is the
    // mean of up to seven days ending with its own; the first days have fewer behind them.
    const series = withResidual(days, usual).map(({ date, count, isAnomaly, residualZ }, at) => ({
      date,
      kind: 'actual',
      actual: count,
      rolling7: round(usualOf(days.slice(Math.max(0, at - 6), at + 1)).mean),
      isAnomaly,
      signal: residualZ >= 2 ? 'rising' : 'normal',
    }));
    // Forecast days have no counts to average, so their projected value stands in for rolling7 and
    // the line continues.
    const coming = expected(days, Number(horizonDays)).map(({ date, projectedCount, lower95, upper95 }) => ({
      date,
      kind: 'forecast',
      forecast: projectedCount,
      rolling7: projectedCount,
      lower95,
      upper95,
    }));
    return { horizonDays: Number(horizonDays), series: [...series, ...coming] };
  });

  serve('getPredictiveSummary', call => {
    const visits = countsOf(narrowed(call, { programCode: 'OPD' }), 60);
    const total = sum(expected(visits, 7), each => each.projectedCount);
    const last = sum(visits.slice(-7), each => each.count ?? 0);
    // Last week 100 visits and 112 expected give 12. A last week without visits gives 0, as no
    // percentage can be taken of nothing.
    const change = last === 0 ? 0 : Math.round(((total - last) * 100) / last);
    const to = periodOf(call, 1).to;
    // Looks at the thirty days up to the end of the period and takes the first entry. If there is
    // none, the score is 0 and the label speaks of all districts.
    const [worst] = outbreakRisks(call, { from: addDays(to, -29), to });
    const score = worst?.riskScorePercent ?? 0;
    const missing = missingIn(staffingOf(call));
    // Each programme is held against its own 53 days before the last seven, so a small one is not
    // lost beside the visits. An odd day in two programmes counts twice.
    const strange = ['OPD', ...DISEASES].flatMap(programCode => {
      const days = programCode === 'OPD' ? visits : countsOf(narrowed(call, { programCode }), 60);
      return withResidual(days.slice(-7), usualOf(days.slice(0, -7))).filter(each => each.isAnomaly);
    });
    return {
      kpis: [
        {
          value: Math.round(total).toLocaleString('en'),
          confidence: 95,
          label: 'Predicted OPD visits — next 7 days',
          trend: `${change >= 0 ? '+' : ''}${change}% vs last 7 days`,
          horizon: 'Forecast Horizon : 7 days',
        },
        {
          value: score >= 50 ? 'High' : score >= 25 ? 'Elevated' : 'Low',
          label: `Outbreak risk — ${AREAS.find(each => each.code === worst?.districtCode)?.name ?? 'all districts'}`,
          trend: score >= 50 ? 'Escalating' : 'Stable',
          footer: 'Based on case velocity',
        },
        {
          value: missing === null ? '' : `+${missing}`,
          label: 'Additional staff needed — next 14 days',
          footer: 'Demand vs Capacity',
        },
        {
          value: `+${String(strange.length).padStart(2, '0')}`,
          label: 'Anomalies detected this week',
          footer: 'In visits and all diseases',
        },
      ],
    };
  });

  serve('getAiInsights', asked => {
    const { district = 'all', limit = '5' } = asked.query;
    const call = district === 'all' ? asked : narrowed(asked, { districtCode: district });
    const { to } = periodOf(call, 1);
    // Fourteen days, both ends included; districts with a score below 40 give no recommendation.
    const risks = outbreakRisks(call, { from: addDays(to, -13), to }).filter(
      each => each.riskScorePercent >= 40,
    );
    // At most two recommendations come back, even where the limit asks for more.
    return {
      recommendations: risks.slice(0, Math.min(2, Number(limit))).map(risk => {
        const name = AREAS.find(each => each.code === risk.districtCode)?.name;
        // The first indicator gives the title and the others follow in one sentence. A code that
        // INDICATORS does not know is shown as it is.
        const [leading, ...others] = risk.indicatorCodes.map(code => INDICATORS.get(code)?.name ?? code);
        const further = others.length > 0 ? ` Also unusual there: ${others.join(', ')}.` : '';
        // The baseline is a daily mean, so it is multiplied by 14 to be compared with the total:
        // 1.5 a day makes 21 usual cases.
        return {
          severity: risk.riskScorePercent >= 75 ? 'critical' : 'warning',
          title: `${leading} above its usual level in ${name}`,
          description: `${risk.total} cases in 14 days, where ${Math.round(risk.baselineMean * 14)} are usual.${further} Look at the facilities with the most cases first.`,
        };
      }),
      days: daysBetween(addDays(to, -13), to) + 1,
    };
  });
});
