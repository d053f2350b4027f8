/*
 * Shows one of four controlled-drug views at a time under a shared header. The chosen tab is the
 * single piece of state held here. The tab strip and the register's link to investigations both
 * change it through the same function. A view that is not chosen is unmounted, so its own React
 * state is gone when somebody comes back to it.
 */
import { Box } from '@mantine/core';
import { useState } from 'react';
import { mayLeave } from '#ui/dialogs/unsaved';
import { PageHeader } from '#ui/page/PageHeader';
import { ViewTabs } from '#ui/page/ViewTabs';
import { ControlledDrugDestruction } from './ControlledDrugDestruction';
import { ControlledDrugRegister } from './ControlledDrugRegister';
import { Investigations } from './Investigations';
import { RegulatoryReturns } from './RegulatoryReturns';
import './controlled-drugs.css';

const TABS = [
  { value: 'register', label: 'Register' },
  { value: 'investigations', label: 'Investigations' },
  { value: 'destruction', label: 'Destruction' },
  { value: 'regulatory-returns', label: 'Regulatory Returns' },
] as const;

type Tab = (typeof TABS)[number]['value'];

/** What is kept under lock: its register, what did not agree, what was destroyed, and what the authority gets. */
export function ControlledDrugsHub() {
  const [tab, setTab] = useState<Tab>('register');
  // The tab moves after mayLeave has said yes; on a no the present view stays mounted with
  // whatever was typed.
  const choose = async (next: Tab) => {
    if (await mayLeave()) setTab(next);
  };
  return (
    <>
      <PageHeader title="Controlled drugs" />
      <Box mb="md">
        <ViewTabs label="Part" value={tab} onChange={choose} options={TABS} />
      </Box>
      {tab === 'register' && <ControlledDrugRegister onInvestigations={() => choose('investigations')} />}
      {tab === 'investigations' && <Investigations />}
      {tab === 'destruction' && <ControlledDrugDestruction />}
      {tab === 'regulatory-returns' && <RegulatoryReturns />}
    </>
  );
}
