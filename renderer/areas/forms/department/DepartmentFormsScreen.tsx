import { useState } from 'react';
import type { MyDepartment } from '#areas/departments/services/workspace/access';
import type { Fields } from '#core/kit/answers';
import { PageHeader } from '#ui/page/PageHeader';
import type { ScreenProps } from '#ui/shell/screen';
import { DepartmentFormRequestsScreen } from '../requests/DepartmentFormRequestsScreen';
import { DepartmentFormReportsCard } from './DepartmentFormReportsCard';
import { DepartmentFormSwitchesPanel } from './DepartmentFormSwitchesPanel';
import { DepartmentOwnFormsPanel } from './DepartmentOwnFormsPanel';
import { MissingRequiredFormsPanel } from './MissingRequiredFormsPanel';
import './department-forms.css';

interface DepartmentFormsScreenProps extends ScreenProps {
  department: MyDepartment;
  asked: Fields;
}

/** Everything about a department's forms: what is missing, asked for, built here, used here and filled in. */
export function DepartmentFormsScreen({ department, asked }: DepartmentFormsScreenProps) {
  const { _id: departmentId, name } = department;
  const [openId, setOpenId] = useState<string>();
  const ownForms = (
    <DepartmentOwnFormsPanel key="own" departmentId={departmentId} openId={openId} onOpen={setOpenId} />
  );
  if (openId) return ownForms;
  return (
    <>
      <PageHeader title="Forms" detail={name} />
      <div className="fd-screen">
        <MissingRequiredFormsPanel departmentId={departmentId} />
        <DepartmentFormRequestsScreen departmentId={departmentId} departmentName={name} asked={asked} />
        {ownForms}
        <DepartmentFormSwitchesPanel departmentId={departmentId} />
        <DepartmentFormReportsCard departmentId={departmentId} />
      </div>
    </>
  );
}
