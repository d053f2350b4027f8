import { Text } from '@mantine/core';
import { useState } from 'react';
import { formatDateTime } from '#core/kit/dates';
import { inWords } from '#core/kit/words';
import { Tag } from '#ui/badges/Tag';
import { Loaded } from '#ui/data/Loaded';
import { useLoaded } from '#ui/data/useLoaded';
import { Row, Rows } from '#ui/page/Rows';
import { ViewTabs } from '#ui/page/ViewTabs';
import { DepartmentPatientHistory } from '../../record/DepartmentPatientHistory';
import { Part } from '../../record/Part';
import type { Enrolment } from '../../services/enrolment';
import { CLINICAL_RECORD_CATEGORIES } from './clinicalRecord';

interface ClinicalRecordProps {
  departmentId: string;
  enrolment: Enrolment;
}

/** What happened to the patient here, and what else the facility knows of them. */
export function ClinicalRecord({ departmentId, enrolment }: ClinicalRecordProps) {
  const { patientId } = enrolment;
  const [key, setKey] = useState(CLINICAL_RECORD_CATEGORIES[0]!.key);
  const category = CLINICAL_RECORD_CATEGORIES.find(each => each.key === key)!;
  const records = useLoaded({
    choice: [patientId, key],
    when: patientId !== '',
    load: async signal => {
      const rows = await category.load(patientId, signal);
      return rows.toSorted((a, b) => b.date.localeCompare(a.date));
    },
    changes: ['patients'],
  });
  return (
    <DepartmentPatientHistory departmentId={departmentId} enrolmentId={enrolment._id}>
      <Part title="Clinical record">
        <div className="de-box">
          <ViewTabs
            label="Category"
            value={key}
            onChange={setKey}
            options={CLINICAL_RECORD_CATEGORIES.map(({ key: value, label }) => ({ value, label }))}
          />
        </div>
        <Loaded
          from={records}
          failed={`${category.label} could not be loaded.`}
          empty={
            <Text size="sm" c="dimmed" px="md" py="sm">
              Nothing recorded.
            </Text>
          }
        >
          {rows => (
            <Rows label={category.label} rows={rows} pageSize={12}>
              {row => (
                <Row
                  key={row.key}
                  title={row.title}
                  detail={
                    <>
                      {[row.date && formatDateTime(row.date), row.meta].filter(Boolean).join(' · ')}
                      {row.detail && <div>{row.detail}</div>}
                    </>
                  }
                >
                  {row.status && <Tag>{inWords(row.status)}</Tag>}
                </Row>
              )}
            </Rows>
          )}
        </Loaded>
      </Part>
    </DepartmentPatientHistory>
  );
}
