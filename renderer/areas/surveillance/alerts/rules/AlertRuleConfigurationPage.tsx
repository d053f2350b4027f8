/*
 * Shows the rules by which alerts are raised, 25 to a page, and lets those who may decide create,
 * edit, switch, delete and evaluate them. The server filters and pages; the table, the side panel
 * and the bulk buttons work on the rows of the page that is loaded. Ticks are kept as ids apart
 * from those rows, so a bulk step can also reach rules on other pages. A bulk step or a newly
 * created rule loads the list again, while an evaluation leaves the list alone and tells the alert
 * pages through an event.
 */
import { Button, Group, Select, Text } from '@mantine/core';
import { IconArrowLeft } from '@tabler/icons-react';
import { useEffect, useMemo, useState } from 'react';
import { counted } from '#core/display/counts';
import { emitDataChanged } from '#core/events/dataChanged';
import { statusOf } from '#core/http/ApiError';
import { asNumber, firstOf, inside } from '#core/kit/answers';
import { apiErrorMessage } from '#core/kit/errors';
import { capital } from '#core/kit/words';
import { Tag } from '#ui/badges/Tag';
import { ActionError } from '#ui/data/ActionError';
import { Loaded } from '#ui/data/Loaded';
import { useAction } from '#ui/data/useAction';
import { usePrompt } from '#ui/dialogs/usePrompt';
import { EmptyState } from '#ui/feedback/EmptyState';
import { SyncPendingBadge } from '#ui/messaging/SyncPendingBadge';
import { PageCard } from '#ui/page/PageCard';
import { PageHeader } from '#ui/page/PageHeader';
import { useSidePanel, WithSidePanel } from '#ui/page/SidePanel';
import { Toolbar } from '#ui/page/Toolbar';
import { DataTable } from '#ui/table/DataTable';
import type { Column } from '#ui/table/tableRules';
import { type SurveillanceAlertRule, surveillanceAlertRuleOf } from '../../services/surveillanceAlertRule';
import { surveillanceApiClient } from '../../services/surveillanceApiClient';
import { maySurveillance } from '../../services/surveillanceRights';
import { SurveillancePagination } from '../../shared/SurveillancePagination';
import { useAreas } from '../../shared/useAreas';
import { useGeoScope } from '../../shared/useGeoScope';
import { usePaged } from '../../shared/usePaged';
import { AlertRuleDetailPanel } from './AlertRuleDetailPanel';
import { AlertRuleEditor } from './AlertRuleEditor';
import { AlertRuleSeverityPill, AlertRuleStatusBadge, AlertRuleThresholdCell } from './ruleCells';
import { ALERT_SEVERITIES, isWithin, silenceText } from './ruleRules';
import '../alerts.css';

/**
 * The empty value means no filter. The others are sent as they stand in ALERT_SEVERITIES and only
 * shown with a capital.
 */
const SEVERITIES = [
  { value: '', label: 'All Severities' },
  ...ALERT_SEVERITIES.map(value => ({ value, label: capital(value) })),
];
/**
 * Three choices, so the state is kept as text and not as a boolean: '' asks for both, 'true' and
 * 'false' go to the request as isEnabled.
 */
const STATES = [
  { value: '', label: 'All Statuses' },
  { value: 'true', label: 'Active' },
  { value: 'false', label: 'Disabled' },
];
type BulkStep = 'enable' | 'disable' | 'delete';
/**
 * The starting value of the ticks. It is typed as read-only because a tick is changed by setting a
 * new Set, never by adding to the one in the state.
 */
const nobody: ReadonlySet<string> = new Set();
/**
 * Ids of the columns that give way while a rule is open beside the table. They must match the ids
 * in columnsWith, or the column stays where it is.
 */
const IN_PANEL = ['severity', 'status', 'actions'];
const nameOf = (rule: SurveillanceAlertRule) => rule.indicatorName || rule.indicatorCode || '—';

/**
 * Without edit the actions column is missing altogether; with it, mayEdit still decides row by row
 * whether there is a button.
 */
const columnsWith = (
  areaOf: (code: string) => string,
  edit: ((rule: SurveillanceAlertRule) => void) | undefined,
  mayEdit: (rule: SurveillanceAlertRule) => boolean,
): Column<SurveillanceAlertRule>[] => [
  {
    id: 'indicator',
    title: 'INDICATOR',
    // The server pages: an order of one page alone would mislead.
    sortable: false,
    value: nameOf,
    cell: rule => (
      <span className="sal-two">
        <b>
          {nameOf(rule)} {rule.suppression.enabled && <Tag color="warning">⏸ Suppressed</Tag>}{' '}
          <SyncPendingBadge item={rule} />
        </b>
        <small>{rule.programCode || '—'}</small>
      </span>
    ),
  },
  {
    id: 'geography',
    title: 'GEOGRAPHY',
    // A rule without a geographyCode applies to the whole country and reads National. Otherwise
    // the name of the area is shown, and its code stays in the title.
    cell: rule => (
      <span className="sal-two">
        {capital(rule.geographyLevel) || '—'}
        <small title={rule.geographyCode}>
          {rule.geographyCode ? areaOf(rule.geographyCode) : 'National'}
        </small>
      </span>
    ),
  },
  { id: 'threshold', title: 'THRESHOLD', cell: rule => <AlertRuleThresholdCell rule={rule} /> },
  { id: 'severity', title: 'SEVERITY', cell: rule => <AlertRuleSeverityPill sev={rule.severity} /> },
  {
    id: 'status',
    title: 'STATUS',
    // An end date turns data-endless into undefined, and React then leaves the attribute out. A
    // plain false would be written as "false" on a data attribute, and a style that asks only for
    // its presence would still match.
    cell: rule => (
      <span className="sal-two">
        <AlertRuleStatusBadge rule={rule} />
        {rule.suppression.enabled && (
          <small className="sal-silence" data-endless={!rule.suppression.endDate || undefined}>
            {silenceText(rule.suppression)}
          </small>
        )}
      </span>
    ),
  },
  ...(edit
    ? [
        {
          id: 'actions',
          title: 'ACTIONS',
          // A rule that mayEdit refuses gives false, which React draws as an empty cell. The label
          // adds rule and area, because a screen reader would otherwise hear the same "Edit" in
          // every row.
          cell: (rule: SurveillanceAlertRule) =>
            mayEdit(rule) && (
              <Button
                size="compact-sm"
                variant="default"
                aria-label={`Edit ${nameOf(rule)}, ${rule.geographyCode ? areaOf(rule.geographyCode) : 'National'}`}
                onClick={() => edit(rule)}
              >
                Edit
              </Button>
            ),
        },
      ]
    : []),
];

/** Says how many alerts the rules have raised just now, for a few seconds. */
function useEvaluation() {
  const [message, setMessage] = useState<{ text: string; isGood: boolean }>();
  const evaluate = useAction(
    async () => {
      // The count may stand at the top of the answer or under data, whose fields win because they
      // are spread last, and it may have one of three names. An answer of { data: { count: 3 } }
      // ends as "3 alert(s) generated".
      const answer = inside(await surveillanceApiClient.evaluateAlerts());
      const body = { ...answer, ...inside(answer.data) };
      return asNumber(firstOf(body.alertsGenerated, body.generated, body.count));
    },
    {
      done: false,
      failed: 'Evaluation failed',
      onDone: count => {
        // Only a missing count gives the general text; 0 is a result of its own and reads "0
        // alert(s) generated".
        setMessage({
          text: count === undefined ? 'Evaluation complete' : `${count} alert(s) generated`,
          isGood: true,
        });
        // The alerts behind this page need not wait for their next look.
        emitDataChanged('surveillance-alerts', 'create');
      },
      onFailed: error => setMessage({ text: apiErrorMessage(error, 'Evaluation failed'), isGood: false }),
    },
  );
  // Good and bad messages both go after four seconds. The cleanup stops the timer of the message
  // before: without it, a message that came three seconds after another would be gone after one.
  useEffect(() => {
    if (!message) return;
    const timer = setTimeout(() => setMessage(undefined), 4000);
    return () => clearTimeout(timer);
  }, [message]);
  return {
    busy: evaluate.busy,
    message,
    run: () => {
      // Takes the last result away before the new run, so that it can't be mistaken for the new
      // one. This also ends its timer.
      setMessage(undefined);
      void evaluate.run();
    },
  };
}

/** By which rules alerts are raised. */
export function AlertRuleConfigurationPage({ onBack }: { onBack?: () => void }) {
  const { countryCode, geoLevel } = useGeoScope();
  const areas = useAreas();
  const prompt = usePrompt();
  const mayDecide = maySurveillance('decide');
  const [severity, setSeverity] = useState('');
  const [isEnabled, setIsEnabled] = useState('');
  // The filters are read by ask through its closure and named in view as well. A new filter has to
  // be added in both places.
  const list = usePaged({
    choice: [countryCode],
    view: [severity, isEnabled],
    changes: ['surveillance-alert-rules'],
    ask: (page, signal) =>
      surveillanceApiClient.getAlertRules({ page, limit: 25, severity, isEnabled }, { signal }),
    read: surveillanceAlertRuleOf.page,
  });
  const rows = list.loaded.data?.rows ?? [];
  // Stays undefined until there is data, unlike rows, so that the toolbar shows nothing instead of
  // claiming 0 rules.
  const total = list.loaded.data?.total;
  const panel = useSidePanel<SurveillanceAlertRule>({
    rows,
    filters: [severity, isEnabled],
    loaded: list.loaded,
  });
  // Has three cases: undefined means no editor, an empty object opens it for a new rule, and an
  // object with a rule opens it to change that one.
  const [editing, setEditing] = useState<{ rule?: SurveillanceAlertRule }>();
  const [ticked, setTicked] = useState(nobody);
  const evaluation = useEvaluation();
  // Leaving out the edit function is what removes the actions column for those who may not decide.
  // For the others, isWithin compares each rule with the geographic level of the user.
  const columns = useMemo(
    () =>
      columnsWith(areas.nameOf, mayDecide ? rule => setEditing({ rule }) : undefined, rule =>
        isWithin(rule, geoLevel),
      ),
    [areas, mayDecide, geoLevel],
  );
  // The row with the same id goes first, so that a reload of the list shows in the open panel too.
  // When the rule is not among the rows, for instance because a filter hides it or it was just
  // created, the panel's own copy is shown.
  const opened = panel.open && (rows.find(({ _id }) => _id === panel.open?._id) ?? panel.open);
  // Beside an open rule there is room for what tells the others apart.
  const shownColumns = opened ? columns.filter(({ id }) => !IN_PANEL.includes(id)) : columns;
  // Starts from the ticks at the moment of the update, so those set while a request was running
  // are kept. It builds a new Set, since React would not notice a change inside the old one.
  const untick = (ids: readonly string[]) =>
    setTicked(before => new Set([...before].filter(id => !ids.includes(id))));

  // Sends one request for each rule, all at the same time, and lets each of them finish. Part of a
  // step can therefore succeed while the rest fails, and the ticks show afterwards what is left to
  // do.
  const runBulkRuleAction = useAction(
    async (step: BulkStep, ids: readonly string[]) => {
      // A 404 on deleting counts as success, as the rule is gone either way, and its tick goes
      // too. When enabling or disabling, a 404 remains a failure.
      const one = (id: string): Promise<unknown> =>
        step === 'delete'
          ? surveillanceApiClient.deleteAlertRule(id).catch(error => {
              // Somebody else has deleted it already.
              if (statusOf(error) !== 404) throw error;
            })
          : surveillanceApiClient.updateAlertRule(id, { isEnabled: step === 'enable' });
      // The outcomes keep the order of ids, which is why the next line can match them by index.
      // Promise.all would give up at the first failure and not tell which rules were changed.
      const outcomes = await Promise.allSettled(ids.map(one));
      // Must come before the throw below, or the rules that did change would stay ticked and be
      // sent again on the next try.
      untick(ids.filter((_, at) => outcomes[at]?.status === 'fulfilled'));
      const failures = outcomes.filter(each => each.status === 'rejected');
      // With 5 ticked rules of which 2 fail, 3 lose their tick and the message says "2 of 5
      // rules", with the reason of the first failure only. Throwing turns the whole action into a
      // failed one, so that "Rules changed" is not announced.
      if (failures.length > 0)
        throw new Error(
          `${failures.length} of ${ids.length} rules could not be changed and stay ticked: ${apiErrorMessage(failures[0]?.reason)}`,
        );
    },
    {
      reload: list.loaded,
      done: 'Rules changed',
      // What worked stands in the list all the same.
      onFailed: () => void list.loaded.reload(),
    },
  );
  const bulk = async (step: BulkStep) => {
    // A copy taken before the dialog opens: the ids that were counted in the question are the ones
    // that are sent.
    const ids = [...ticked];
    if (ids.length === 0) return;
    if (step === 'delete') {
      // Names are known only for the rows of this page; other ticked rules can just be counted.
      // With 5 ticked and 3 of them here, the question names those 3 and gives the other 2 as a
      // number. Equal names are listed once, while the count stays that of the ids.
      const shown = rows.filter(({ _id }) => ticked.has(_id)).map(nameOf);
      const others = ids.length - shown.length;
      const agreed = await prompt.confirm({
        title: 'Delete alert rules',
        message: (
          <>
            Delete {ids.length} rule(s)? This cannot be undone.
            <Text size="sm" c="gray.7" mt="xs">
              {[...new Set(shown)].join(', ')}
              {others > 0 && `${shown.length > 0 ? ', and ' : ''}${counted(others, 'rule')} on other pages`}
            </Text>
          </>
        ),
        confirmLabel: 'Delete',
        danger: true,
      });
      // Only deleting asks first. Enabling and disabling can be turned back and run at once.
      if (!agreed) return;
    }
    await runBulkRuleAction.run(step, ids);
  };

  return (
    <>
      <PageHeader
        title="Alert Rule Configuration"
        detail="Define thresholds and baselines that trigger surveillance alerts"
      >
        {evaluation.message && (
          <Text
            size="sm"
            role={evaluation.message.isGood ? 'status' : 'alert'}
            c={evaluation.message.isGood ? 'green.8' : 'red.7'}
          >
            {evaluation.message.text}
          </Text>
        )}
        {onBack && (
          <Button variant="subtle" leftSection={<IconArrowLeft size={16} />} onClick={onBack}>
            Back to Alerts
          </Button>
        )}
        {mayDecide && (
          <>
            <Button variant="default" disabled={evaluation.busy} onClick={evaluation.run}>
              {evaluation.busy ? 'Evaluating…' : 'Evaluate Now'}
            </Button>
            <Button onClick={() => setEditing({})}>New Rule</Button>
          </>
        )}
      </PageHeader>
      <ActionError of={runBulkRuleAction} />
      <WithSidePanel
        panel={
          opened && (
            <AlertRuleDetailPanel
              key={opened._id}
              rule={opened}
              onClose={panel.close}
              onUpdate={panel.renew}
              onEdit={rule => setEditing({ rule })}
              onDelete={id => {
                // The tick has to go with the rule, or the next bulk step would still count and
                // send an id that no longer exists.
                untick([id]);
                panel.close();
              }}
            />
          )
        }
      >
        <PageCard flush>
          <Toolbar
            right={
              <Text size="sm" c="gray.7">
                {total === undefined ? '' : counted(total, 'rule')}
              </Text>
            }
          >
            <Select
              aria-label="Severity"
              w={150}
              allowDeselect={false}
              data={SEVERITIES}
              value={severity}
              onChange={value => setSeverity(value ?? '')}
            />
            <Select
              aria-label="Status"
              w={140}
              allowDeselect={false}
              data={STATES}
              value={isEnabled}
              onChange={value => setIsEnabled(value ?? '')}
            />
            {ticked.size > 0 && (
              <Group gap="xs">
                {(['enable', 'disable', 'delete'] as const).map(step => (
                  <Button
                    key={step}
                    variant="default"
                    c={step === 'delete' ? 'red.7' : undefined}
                    disabled={runBulkRuleAction.busy}
                    onClick={() => void bulk(step)}
                  >
                    {capital(step)} ({ticked.size})
                  </Button>
                ))}
              </Group>
            )}
          </Toolbar>
          <Loaded from={list.loaded} named={areas.isThere} failed="The rules could not be loaded.">
            {() => (
              <DataTable
                label="Rules"
                rows={rows}
                columns={shownColumns}
                people
                openLabel=""
                openKey={opened?._id ?? ''}
                onOpen={rule => (rule._id === opened?._id ? panel.close() : panel.show(rule))}
                selected={mayDecide ? ticked : undefined}
                onSelect={mayDecide ? setTicked : undefined}
                filtered={severity !== '' || isEnabled !== ''}
                onClearFilters={() => {
                  setSeverity('');
                  setIsEnabled('');
                }}
                empty={
                  <EmptyState
                    title="No alert rules configured yet."
                    size="small"
                    action={
                      mayDecide
                        ? { label: 'Create your first rule', onClick: () => setEditing({}) }
                        : undefined
                    }
                  />
                }
              />
            )}
          </Loaded>
          <SurveillancePagination page={list.page} totalPages={list.totalPages} onPage={list.setPage} />
        </PageCard>
      </WithSidePanel>
      {editing && (
        <AlertRuleEditor
          editRule={editing.rule}
          onClose={() => setEditing(undefined)}
          onCreated={rule => {
            setEditing(undefined);
            // The new rule opens from the copy given here, without waiting for the reload to bring
            // it into the rows. It needs an _id, by which panel and table recognise it.
            if (rule._id) panel.show(rule);
            void list.loaded.reload();
          }}
        />
      )}
    </>
  );
}
