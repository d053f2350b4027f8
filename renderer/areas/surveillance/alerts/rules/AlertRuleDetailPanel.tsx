/*
 * Shows one rule beside the table with its facts, its suppression and up to five recent alerts,
 * and lets those with the right switch, edit or delete it. The rule belongs to the parent and is
 * not kept in state here: a switch hands the changed rule to onUpdate, a deletion hands the id to
 * onDelete. The alerts are loaded apart from the rule, so the facts can be read while they are on
 * their way or when they fail.
 */
import { Button } from '@mantine/core';
import { StateTag } from '#ui/badges/StateTag';
import { ActionErrors } from '#ui/data/ActionError';
import { Loaded } from '#ui/data/Loaded';
import { useAction } from '#ui/data/useAction';
import { useLoaded } from '#ui/data/useLoaded';
import { useToday } from '#ui/data/useToday';
import { usePrompt } from '#ui/dialogs/usePrompt';
import { SidePanel } from '#ui/page/SidePanel';
import { surveillanceAlertOf } from '../../services/surveillanceAlert';
import type { SurveillanceAlertRule } from '../../services/surveillanceAlertRule';
import { surveillanceApiClient } from '../../services/surveillanceApiClient';
import { maySurveillance } from '../../services/surveillanceRights';
import { useAreas } from '../../shared/useAreas';
import { useGeoScope } from '../../shared/useGeoScope';
import { alertStatus } from '../../vocabulary';
import { AlertRuleSeverityPill, AlertRuleStatusBadge } from './ruleCells';
import { formatCount, formatRuleDate, isSuppressed, isWithin, silenceText } from './ruleRules';

/**
 * The parent owns the list and the open panel, so it has to act on onUpdate and onDelete; this
 * panel changes neither by itself.
 */
interface AlertRuleDetailPanelProps {
  rule: SurveillanceAlertRule;
  onClose: () => void;
  onUpdate: (rule: SurveillanceAlertRule) => void;
  onDelete: (id: string) => void;
  /** The table has no room for its buttons beside the open rule. */
  onEdit?: (rule: SurveillanceAlertRule) => void;
}

/**
 * A fixed number goes before a percentage if a rule has both. Only undefined counts as missing, so
 * a threshold of 0 is still shown as one. A thresholdPercent of 50 alone reads "≥ 50% above
 * baseline".
 */
const thresholdText = ({ thresholdValue, thresholdPercent }: SurveillanceAlertRule) => {
  if (thresholdValue !== undefined) return `≥ ${formatCount(thresholdValue)} / day`;
  return thresholdPercent === undefined ? '—' : `≥ ${thresholdPercent}% above baseline`;
};

/** One rule, with the last alerts that it has raised. */
export function AlertRuleDetailPanel(props: AlertRuleDetailPanelProps) {
  const { rule, onClose, onUpdate, onDelete, onEdit } = props;
  const { countryCode, geoLevel } = useGeoScope();
  const areas = useAreas();
  const today = useToday();
  const prompt = usePrompt();
  // The defaults step in only for undefined. A rule without windows reads "30d rolling", and the
  // 52 weeks appear only if it uses the seasonal adjustment.
  const { suppression, geographyCode, baselineWindowDays = 30, seasonalWindowWeeks = 52 } = rule;
  const name = rule.indicatorName || rule.indicatorCode || '—';
  const place = geographyCode ? areas.nameOf(geographyCode) : 'National';

  // Alerts are looked up by indicator and area, so without an indicatorCode there is nothing to
  // ask by and the condition in when holds the request back.
  const recent = useLoaded({
    choice: [rule._id, rule.indicatorCode, geographyCode],
    when: rule.indicatorCode !== '',
    load: async signal => {
      // A national rule has no geographyCode and asks with the country of the user's scope
      // instead.
      const query = {
        indicatorCode: rule.indicatorCode,
        geographyCode: geographyCode || countryCode,
        limit: 5,
      };
      // The cut keeps the list at five even if an answer holds more than the limit asked for.
      return surveillanceAlertOf.list(await surveillanceApiClient.getAlerts(query, { signal })).slice(0, 5);
    },
  });
  const turn = useAction(
    async () => {
      // These three go along unchanged beside the new isEnabled; thresholds and suppression are
      // not part of the request.
      const { indicatorId, geographyLevel, severity } = rule;
      const isEnabled = !rule.isEnabled;
      await surveillanceApiClient.updateAlertRule(rule._id, {
        indicatorId,
        geographyLevel,
        severity,
        isEnabled,
      });
      // Built from the rule in hand and not from the server's answer. It is also what the message
      // reads, so isEnabled must be the new state here.
      return { ...rule, isEnabled };
    },
    { done: changed => (changed.isEnabled ? 'Rule enabled' : 'Rule disabled'), onDone: onUpdate },
  );
  const remove = useAction(() => surveillanceApiClient.deleteAlertRule(rule._id), {
    done: 'Rule deleted',
    onDone: () => onDelete(rule._id),
  });
  const askToRemove = async () => {
    const agreed = await prompt.confirm({
      title: `${name}, ${place}`,
      message: 'Delete this alert rule? This cannot be undone.',
      confirmLabel: 'Delete',
      danger: true,
    });
    if (agreed) await remove.run();
  };
  // One flag for both actions: while one of them runs all the buttons are blocked, and a rule
  // can't be switched while it is being deleted.
  const busy = turn.busy || remove.busy;
  // Suppression that is switched on and suppression in force today are two things. The section
  // appears for the first, the Active tag only for the second.
  const isSilent = isSuppressed(suppression, today);

  // The name of the area is added only if it differs from the code: level "district", code "D7"
  // and name "North" give "district · D7, North", while an area whose name is just its code ends
  // after "D7". Without a code, "(National)" follows the level.
  const facts: [string, React.ReactNode][] = [
    ['Severity', <AlertRuleSeverityPill key="severity" sev={rule.severity} />],
    [
      'Geography',
      `${rule.geographyLevel}${geographyCode ? ` · ${geographyCode}` : ' (National)'}${geographyCode && place !== geographyCode ? `, ${place}` : ''}`,
    ],
    ['Threshold', thresholdText(rule)],
    [
      'Baseline',
      `${baselineWindowDays}d rolling${rule.useSeasonalAdjustment ? ` + ${seasonalWindowWeeks}w seasonal` : ''}`,
    ],
    ['Status', <AlertRuleStatusBadge key="status" rule={rule} />],
  ];
  // Event and Reason get a row only when they are filled in. The casts keep the pairs as tuples,
  // which TypeScript would otherwise widen to arrays of any length.
  const silence: [string, React.ReactNode][] = [
    ...(suppression.plannedEventLabel ? [['Event', suppression.plannedEventLabel] as [string, string]] : []),
    [
      'Window',
      <span key="window">
        {formatRuleDate(suppression.startDate)} — {formatRuleDate(suppression.endDate)}{' '}
        {isSilent && <StateTag>Active</StateTag>}
      </span>,
    ],
    ...(suppression.reason ? [['Reason', suppression.reason] as [string, string]] : []),
  ];
  // The label is also the React key, so no label may occur twice within one list.
  const list = (entries: [string, React.ReactNode][]) => (
    <dl className="sal-facts">
      {entries.map(([label, value]) => (
        <div key={label}>
          <dt>{label}</dt>
          <dd>{value}</dd>
        </div>
      ))}
    </dl>
  );

  // The foot needs both the right to decide and a rule within the user's level. Among the alerts,
  // the factor is shown only with both values and a baseline above 0, which rules out a division
  // by zero: 12 cases against a usual 8 give "1.50×".
  return (
    <SidePanel
      title={name}
      sub={rule.programName || rule.programCode || '—'}
      onClose={onClose}
      foot={
        maySurveillance('decide') &&
        isWithin(rule, geoLevel) && (
          <>
            {onEdit && (
              <Button variant="default" disabled={busy} onClick={() => onEdit(rule)}>
                Edit
              </Button>
            )}
            <Button variant="default" disabled={busy} onClick={() => turn.run()}>
              {rule.isEnabled ? 'Disable' : 'Enable'}
            </Button>
            <Button variant="default" c="red.7" disabled={busy} onClick={askToRemove}>
              Delete
            </Button>
          </>
        )
      }
    >
      <ActionErrors of={[turn, remove]} />
      {list(facts)}
      {suppression.enabled && (
        <section>
          <h3>Suppression</h3>
          {list(silence)}
          <p className="sal-silence" data-endless={!suppression.endDate || undefined}>
            {silenceText(suppression)}.
          </p>
        </section>
      )}
      <section>
        <h3>Recent Alerts Fired</h3>
        <Loaded
          from={recent}
          failed="The alerts of this rule could not be loaded."
          empty={<p className="sal-quiet">No alerts fired yet.</p>}
          waiting={<p className="sal-quiet">No alerts fired yet.</p>}
        >
          {alerts => (
            <ul className="sal-fired">
              {alerts.map(({ _id, observedDate, observedValue, baselineValue, status }) => (
                <li key={_id}>
                  <span>{formatRuleDate(observedDate)}</span>
                  <b>{formatCount(observedValue)}</b>
                  <span>
                    {observedValue !== undefined && baselineValue !== undefined && baselineValue > 0 && (
                      <span title={`Usual: ${baselineValue} a day`}>
                        {(observedValue / baselineValue).toFixed(2)}×
                      </span>
                    )}
                  </span>
                  <alertStatus.Badge of={status} />
                </li>
              ))}
            </ul>
          )}
        </Loaded>
      </section>
    </SidePanel>
  );
}
