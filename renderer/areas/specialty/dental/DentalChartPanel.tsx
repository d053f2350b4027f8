import { useState } from 'react';
import { departmentWorkspaceService } from '#areas/departments/services/departmentWorkspaceService';
import { ageOf } from '#core/kit/dates';
import { Loaded } from '#ui/data/Loaded';
import { mayLeave } from '#ui/dialogs/unsaved';
import { PageCard } from '#ui/page/PageCard';
import { ViewTabs } from '#ui/page/ViewTabs';
import { patientName } from '#ui/people/patientFacts';
import type { SpecialtyPanelProps } from '../shared/clinicTypes';
import { useSpecialtyLoad } from '../shared/useSpecialtyLoad';
import { ChosenTooth } from './ChosenTooth';
import { DentalRecallPanel } from './DentalRecallPanel';
import { dentalChartOf, dentalPlanOf } from './dentalRecords';
import { PeriodontalCapture } from './PeriodontalCapture';
import { PeriodontalSection } from './PeriodontalSection';
import { periodontalOf, teethToProbe } from './periodontalRules';
import { RadiographGallery } from './RadiographGallery';
import { DmftSummary } from './ToothCell';
import { ToothChart } from './ToothChart';
import { TreatmentPlan } from './TreatmentPlan';
import { DENTITION_LABELS, type DentitionKey, dentitionAt } from './teeth';
import './dental.css';

/** The mouth at the left, what follows from it at the right. */
export function DentalChartPanel({ departmentId, enrolment, canEdit, onChanged }: SpecialtyPanelProps) {
  const of = [departmentId, enrolment._id] as const;
  const chart = useSpecialtyLoad(
    async signal => dentalChartOf(await departmentWorkspaceService.dentalChart(...of, undefined, signal)),
    of,
  );
  const plan = useSpecialtyLoad(
    async signal =>
      dentalPlanOf(await departmentWorkspaceService.dentalTreatmentPlan(...of, undefined, signal)),
    of,
  );
  const gums = useSpecialtyLoad(
    async signal => periodontalOf.list(await departmentWorkspaceService.listPeriodontal(...of, signal)),
    of,
  );
  const [dentition, setDentition] = useState<DentitionKey>(() => dentitionAt(ageOf(enrolment.dateOfBirth)));
  const [chosen, setChosen] = useState<number>();
  const [isCharting, setIsCharting] = useState(false);
  const [newest, setNewest] = useState('');
  const reload = [chart, plan];
  const choose = async (tooth: number) => {
    if (tooth !== chosen && (await mayLeave())) setChosen(tooth);
  };
  const startCharting = async () => {
    if (await mayLeave()) setIsCharting(true);
  };
  if (isCharting)
    return (
      <PeriodontalCapture
        departmentId={departmentId}
        enrolmentId={enrolment._id}
        teeth={teethToProbe(tooth => chart.data?.teeth.get(tooth)?.whole === 'missing')}
        reload={[gums]}
        onClose={() => setIsCharting(false)}
        onSaved={id => {
          setNewest(id);
          setIsCharting(false);
          onChanged();
        }}
      />
    );
  return (
    <div className="dn-frame">
      <div className="dn">
        <div className="dn-side">
          <PageCard
            title="Teeth"
            flush
            tools={
              <div className="dn-tools">
                {chart.data && <DmftSummary chart={chart.data} dentition={dentition} />}
                <ViewTabs
                  label="Dentition"
                  value={dentition}
                  onChange={setDentition}
                  options={Object.entries(DENTITION_LABELS).map(([value, label]) => ({
                    value: value as DentitionKey,
                    label,
                  }))}
                />
              </div>
            }
          >
            <Loaded from={chart} failed="The tooth chart could not be loaded.">
              {found => (
                <>
                  <ToothChart chart={found} dentition={dentition} chosen={chosen} onPick={choose} />
                  {chosen ? (
                    <ChosenTooth
                      key={chosen}
                      departmentId={departmentId}
                      enrolment={enrolment}
                      tooth={chosen}
                      chart={found}
                      canEdit={canEdit}
                      reload={reload}
                      onChanged={onChanged}
                    />
                  ) : (
                    <p className="dn-none">
                      Choose a tooth to see what was found on it, and to plan its treatment.
                    </p>
                  )}
                </>
              )}
            </Loaded>
          </PageCard>
          <PeriodontalSection
            key={newest}
            charts={gums}
            newest={newest}
            canEdit={canEdit}
            onRecord={() => void startCharting()}
          />
        </div>
        <div className="dn-side">
          <TreatmentPlan
            departmentId={departmentId}
            enrolmentId={enrolment._id}
            patientId={enrolment.patientId}
            patient={patientName(enrolment)}
            canEdit={canEdit}
            plan={plan}
            reload={reload}
            onChanged={onChanged}
          />
          <DentalRecallPanel
            departmentId={departmentId}
            enrolment={enrolment}
            canEdit={canEdit}
            above={plan}
            onChanged={onChanged}
          />
          {chart.data && <RadiographGallery entries={chart.data.entries} patient={enrolment} />}
        </div>
      </div>
    </div>
  );
}
