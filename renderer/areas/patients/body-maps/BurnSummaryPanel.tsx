/*
 * Shows a set of burn totals with the referral flags and fluid plan that belong to them, and
 * computes none of the medical figures itself. Without totals nothing is drawn; without a plan a
 * sentence says what is lacking, provided that some area is burned. The editor feeds it live
 * values as a preview, and the wording adapts through the optional props.
 */
import { Alert } from '@mantine/core';
import { IconAlertTriangle } from '@tabler/icons-react';
import { dayAndMonth, formatTime, parseMoment } from '#core/kit/dates';
import type { BurnTotals, FluidPlan, ReferralFlag } from '../services/bodyMap';
import { fluidThreshold, isChildBand } from '../services/burnRules';

interface BurnSummaryPanelProps {
  totals?: BurnTotals | null;
  /**
   * Null or absent when no plan could be made, which switches the panel to the sentence about
   * missing values.
   */
  plan?: FluidPlan | null;
  flags?: readonly ReferralFlag[] | null;
  /** Worked out while somebody shades, not yet by the server. */
  isPreview?: boolean;
  /** What the plan lacks: "weight", "burnTime". */
  missing?: readonly string[];
  /**
   * Helps decide whether the child's threshold and notes apply.
   */
  band?: string | null;
}

/**
 * Rounds to whole millilitres and fixes the locale, so 11200 reads "11,200 mL" whatever the
 * language of the machine.
 */
const millilitres = (value: number) => `${Math.round(value).toLocaleString('en-US')} mL`;

/** "25 Dec 14:30" */
function endText(value: string): string {
  // A time that does not parse gives an empty string, and the table then leaves out its "until"
  // part instead of printing a broken date.
  const end = parseMoment(value);
  return end ? `${dayAndMonth(end)} ${formatTime(end)}` : '';
}

/**
 * Notes that come with the plan replace the ones built here. Otherwise the list depends on the
 * patient: a child 9 hours after the burn gets three notes, an adult after 2 hours just the last.
 * Exactly 8 hours already counts as late.
 */
function notesOf(plan: FluidPlan, isChild: boolean): string[] {
  if (plan.notes?.length) return plan.notes;
  // A condition that fails leaves false in the array, which the filter takes out; the last note
  // has no condition, so the list is never empty.
  return [
    isChild && 'Children also need maintenance fluids with glucose on top of this volume.',
    plan.hoursSinceBurn >= 8 && 'Recorded after the first 8 hours; adjust for fluid already given.',
    'Starting estimate only — titrate to urine output and clinical response.',
  ].filter(note => note !== false);
}

/** The burned area, what it calls for, and the fluids of the first day. */
export function BurnSummaryPanel(props: BurnSummaryPanelProps) {
  const { totals, plan, flags, isPreview, missing = [], band } = props;
  if (!totals) return null;
  // Either source is enough, so a plan marked as a child's still gets the child's wording when the
  // band is absent.
  const isChild = isChildBand(band) || plan?.child === true;
  // Joined with "and" further down: with both missing, the text reads "Fluid plan needs a weight
  // and the time of the burn."
  const needs = [
    missing.includes('weight') && 'a weight',
    missing.includes('burnTime') && 'the time of the burn',
  ].filter(Boolean);
  // A plan that is not indicated still shows its volumes, with a line above them naming the
  // threshold. The catch-up row tests for null and undefined rather than truth, so a rate of 0
  // would still be shown.
  return (
    <section className="bm-burn-summary" aria-label="Burned area and fluids">
      <p className="bm-tbsa">
        <b>{totals.tbsaPercent}%</b> TBSA burned{isPreview && ' (preview)'}
      </p>
      <p>
        Partial thickness {totals.partialThicknessPercent}% · Full thickness {totals.fullThicknessPercent}%
        {totals.superficialPercent > 0 && ` · Superficial ${totals.superficialPercent}% (not counted)`}
      </p>
      {flags && flags.length > 0 && (
        <Alert
          role="alert"
          color="red"
          icon={<IconAlertTriangle size={18} />}
          title="Consider burn-unit referral"
          p="sm"
        >
          <ul>
            {flags.map(flag => (
              <li key={flag.code}>{flag.message}</li>
            ))}
          </ul>
        </Alert>
      )}
      {plan && (
        <>
          <h4>Parkland fluid plan</h4>
          <p>Ringer's lactate · 4 mL × kg × %TBSA</p>
          {!plan.indicated && (
            <p>Under {fluidThreshold(isChild)}% TBSA — formal fluid resuscitation is not usually needed.</p>
          )}
          <table>
            <tbody>
              <tr>
                <th scope="row">Total, first 24 h</th>
                <td>{millilitres(plan.totalMl)}</td>
              </tr>
              <tr>
                <th scope="row">
                  First 8 h{endText(plan.first8hEndsAt) && ` (until ${endText(plan.first8hEndsAt)})`}
                </th>
                <td>
                  {millilitres(plan.first8hMl)} · {plan.first8hRateMlPerHour} mL/h
                </td>
              </tr>
              <tr>
                <th scope="row">Next 16 h</th>
                <td>
                  {millilitres(plan.next16hMl)} · {plan.next16hRateMlPerHour} mL/h
                </td>
              </tr>
              {plan.catchUpRateMlPerHour !== null && plan.catchUpRateMlPerHour !== undefined && (
                <tr>
                  <th scope="row">Catch-up rate if none given yet ({plan.hoursSinceBurn} h since burn)</th>
                  <td>{plan.catchUpRateMlPerHour} mL/h</td>
                </tr>
              )}
            </tbody>
          </table>
          <ul className="bm-plan-notes">
            {notesOf(plan, isChild).map(note => (
              <li key={note}>{note}</li>
            ))}
          </ul>
        </>
      )}
      {!plan && totals.tbsaPercent > 0 && (
        <p>
          {needs.length > 0
            ? `Fluid plan needs ${needs.join(' and ')}.`
            : 'No fluid plan: weight or time of the burn was not recorded.'}
          {missing.includes('weight') &&
            ' Leave weight blank to use the latest recorded weight when you save.'}
        </p>
      )}
    </section>
  );
}
