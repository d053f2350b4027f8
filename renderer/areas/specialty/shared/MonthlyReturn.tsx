import { Alert, Button, Select } from '@mantine/core';
import { IconAlertTriangle, IconCircleCheck, IconPrinter } from '@tabler/icons-react';
import { useRef, useState } from 'react';
import type { Month } from '#areas/departments/services/workspace/clinics';
import { formatDateTime, MONTHS } from '#core/kit/dates';
import { ActionError } from '#ui/data/ActionError';
import { Loaded } from '#ui/data/Loaded';
import { useAction } from '#ui/data/useAction';
import { useLoaded } from '#ui/data/useLoaded';
import { lazyDialog } from '#ui/dialogs/lazyDialog';
import { mayLeave } from '#ui/dialogs/unsaved';
import { printElement } from '#ui/files/print';
import { PageCard } from '#ui/page/PageCard';
import { PageHeader } from '#ui/page/PageHeader';
import {
  monthText,
  previousMonth,
  type ReturnState,
  type ReturnTable,
  type ReturnVersion,
  returnStateOf,
  typedTable,
  versionId,
  yearsOffered,
} from './monthlyReturnRules';
import { ChangedCells, ReturnFigures } from './ReturnFigures';
import { type MonthlyReturnProps, RETURN_WORDS, type ReturnWords } from './returnWords';
import { SubmitReturn } from './SubmitReturn';
import './monthly-return.css';

const ApproveReturn = lazyDialog(() => import('./ApproveReturn').then(({ ApproveReturn }) => ApproveReturn));

/** A clinic's figures of a month: counted by the server, submitted by the clinic, version after version. */
export function MonthlyReturn(props: MonthlyReturnProps) {
  const { departmentId, load, tables, yearsBack = 3, tools } = props;
  const words = { ...RETURN_WORDS, ...props.words };
  const [month, setMonth] = useState(previousMonth);
  const [told, setTold] = useState('');
  const officer = useRef({ officer: '', designation: '' });
  const state = useLoaded({
    choice: [departmentId, month.year, month.month],
    load: async signal => returnStateOf(await load(departmentId, month, signal), month),
  });
  const choose = async (change: Partial<Month>) => {
    if (!(await mayLeave())) return;
    setTold('');
    setMonth({ ...month, ...change });
  };
  const figures = useRef<HTMLDivElement>(null);
  const print = useAction(
    async () =>
      figures.current && printElement(figures.current, { title: `${words.title}, ${monthText(month)}` }),
    { done: false, failed: 'The return could not be printed.' },
  );
  return (
    <>
      <PageHeader title={words.title} detail={words.detail}>
        <Select
          aria-label="Month"
          w={130}
          data={MONTHS.map((label, index) => ({ value: String(index + 1), label }))}
          value={String(month.month)}
          onChange={value => value && void choose({ month: Number(value) })}
          allowDeselect={false}
        />
        <Select
          aria-label="Year"
          w={90}
          data={yearsOffered(yearsBack, month.year).map(String)}
          value={String(month.year)}
          onChange={value => value && void choose({ year: Number(value) })}
          allowDeselect={false}
        />
        {tools ? (
          tools(month)
        ) : (
          <Button
            variant="default"
            leftSection={<IconPrinter size={16} />}
            disabled={!state.data?.report}
            loading={print.busy}
            onClick={() => print.run()}
          >
            Print
          </Button>
        )}
      </PageHeader>
      <ActionError of={print} />
      {told && (
        <Alert color="green" role="status" icon={<IconCircleCheck size={18} />} mb="md">
          {told}
        </Alert>
      )}
      <Loaded from={state} failed="The return could not be loaded.">
        {found => {
          const sections = found.report
            ? [...tables(found.report, found.answer), ...typedTable(props.manual, found)]
            : [];
          const { submitted } = found;
          const said = found.versions.find(({ version }) => version === submitted?.version) ?? submitted;
          return (
            <div className="mr" key={monthText(month)}>
              <div ref={figures} className="mr-main">
                <ReturnFigures
                  title={monthText(month)}
                  headline={found.report && props.headline?.(found.report)}
                  tables={sections}
                  changed={found.changed}
                  isCounted={found.report !== undefined}
                />
                {said && said.remarks.length > 0 && (
                  <PageCard title={`Remarks to version ${said.version}`}>
                    <Remarks of={said} />
                  </PageCard>
                )}
              </div>
              <div className="mr-side">
                <Standing of={found} tables={sections} words={words} />
                {found.gaps.length > 0 && (
                  <PageCard title="Check before submitting" count={found.gaps.length} flush>
                    <ul className="mr-list">
                      {found.gaps.map(({ code, message, count }) => (
                        <li key={code || message}>
                          {message} <b>{count ?? '—'}</b>
                        </li>
                      ))}
                    </ul>
                  </PageCard>
                )}
                <SubmitReturn
                  {...props}
                  words={words}
                  month={month}
                  state={found}
                  officer={officer.current}
                  reload={state}
                  onTold={setTold}
                />
                {props.approve && (
                  <Approval
                    props={props}
                    words={words}
                    month={month}
                    state={found}
                    reload={state}
                    onTold={setTold}
                  />
                )}
                {found.versions.length > 0 && (
                  <PageCard title="Submitted versions" count={found.versions.length} flush>
                    <ul className="mr-list">
                      {found.versions.map(version => (
                        <li key={versionId(version)} data-old={version.status !== 'submitted' || undefined}>
                          <span>
                            <b>Version {version.version}</b> ·{' '}
                            {version.status === 'submitted' ? 'Current' : 'Superseded'}
                            <br />
                            {formatDateTime(version.submittedAt)} · {version.officer}
                            {version.designation && ` (${version.designation})`}
                            {version.approvedAt && (
                              <>
                                <br />
                                Approved {formatDateTime(version.approvedAt)}
                                {version.approver && ` by ${version.approver}`}
                                {version.approverDesignation && ` (${version.approverDesignation})`}
                              </>
                            )}
                            {version.version !== said?.version && version.remarks.length > 0 && (
                              <details>
                                <summary>Remarks</summary>
                                <Remarks of={version} />
                              </details>
                            )}
                          </span>
                          {props.versionTools?.(month, version)}
                        </li>
                      ))}
                    </ul>
                  </PageCard>
                )}
              </div>
            </div>
          );
        }}
      </Loaded>
    </>
  );
}

const Remarks = ({ of }: { of: ReturnVersion }) =>
  of.remarks.map(text => (
    <p key={text} className="mr-said">
      {text}
    </p>
  ));

interface StandingProps {
  of: ReturnState;
  tables: readonly ReturnTable[];
  words: ReturnWords;
}

/** Whether the month was submitted, and what has changed since. */
function Standing({ of: { submitted, changed, hasEnded }, tables, words }: StandingProps) {
  if (!submitted)
    return hasEnded ? (
      <Alert color="gray">{words.notSubmitted}</Alert>
    ) : (
      <Alert color="yellow" icon={<IconAlertTriangle size={18} />}>
        This month is not over yet: the figures will change until its last day.
      </Alert>
    );
  if (changed.length === 0)
    return (
      <Alert color="green" icon={<IconCircleCheck size={18} />}>
        {words.state(submitted)}
      </Alert>
    );
  return (
    <Alert color="yellow" icon={<IconAlertTriangle size={18} />}>
      {words.state(submitted)}
      <p className="mr-changed">{words.changed(submitted)}</p>
      <ChangedCells of={changed} tables={tables} />
    </Alert>
  );
}

interface ApprovalProps {
  props: MonthlyReturnProps;
  words: ReturnWords;
  month: Month;
  state: ReturnState;
  reload: { reload: () => Promise<void> };
  onTold: (told: string) => void;
}

function Approval({ props, words, month, state, reload, onTold }: ApprovalProps) {
  const [isOpen, setIsOpen] = useState(false);
  const { submitted, mayApprove } = state;
  if (!submitted || submitted.approvedAt) return null;
  if (!mayApprove) return <Alert color="gray">Version {submitted.version} awaits the OIC's approval.</Alert>;
  return (
    <>
      <Button variant="light" onClick={() => setIsOpen(true)}>
        Approve version {submitted.version}…
      </Button>
      {isOpen && (
        <ApproveReturn
          {...props}
          words={words}
          month={month}
          read={state}
          onClose={() => setIsOpen(false)}
          onApproved={answer => {
            setIsOpen(false);
            onTold(words.approved(answer));
            void reload.reload();
          }}
        />
      )}
    </>
  );
}
