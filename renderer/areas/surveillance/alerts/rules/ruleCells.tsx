/*
 * Draws three cells for a stored rule: its status today, its severity and its threshold. They work
 * from the rule alone, except that the status also needs the current day, because a silence begins
 * and ends by date.
 */
import { capital } from '#core/kit/words';
import { Tag } from '#ui/badges/Tag';
import { useToday } from '#ui/data/useToday';
import type { SurveillanceAlertRule } from '../../services/surveillanceAlertRule';
import { severityTone } from '../../vocabulary';
import { formatCount, isSuppressed } from './ruleRules';
import '../alerts.css';

/** Whether the rule works today. Its silence counts more than its switch. */
export function AlertRuleStatusBadge({ rule }: { rule: SurveillanceAlertRule }) {
  const today = useToday();
  if (isSuppressed(rule.suppression, today)) return <Tag color="warning">⏸ Suppressed</Tag>;
  return rule.isEnabled ? <Tag color="info">● Active</Tag> : <Tag color="neutral">○ Disabled</Tag>;
}

/** How grave the alerts of a rule are. */
export const AlertRuleSeverityPill = ({ sev }: { sev: string }) => (
  <span className="sal-severity" data-tone={sev ? severityTone(sev) : 'none'}>
    {capital(sev) || 'Normal'}
  </span>
);

/** From which number of cases a rule fires. */
export function AlertRuleThresholdCell({ rule }: { rule: SurveillanceAlertRule }) {
  const { thresholdValue, thresholdPercent, baselineWindowDays = 30, useSeasonalAdjustment } = rule;
  // An absolute threshold goes before a percentage, as in formOfRule, and is compared with
  // undefined so that a 0 is still shown.
  if (thresholdValue !== undefined)
    return (
      <span className="sal-two">
        ≥ {formatCount(thresholdValue)} cases/day<small>Absolute threshold</small>
      </span>
    );
  if (thresholdPercent === undefined) return '—';
  // With 150 percent, no window of its own and the season switched on, this reads "≥ 150% above
  // baseline" and "30d rolling + seasonal".
  return (
    <span className="sal-two">
      ≥ {thresholdPercent}% above baseline
      <small>
        {baselineWindowDays}d rolling{useSeasonalAdjustment && ' + seasonal'}
      </small>
    </span>
  );
}
