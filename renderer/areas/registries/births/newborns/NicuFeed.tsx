/*
 * Draws a small card of the babies that byNeed puts first, each with a line of its newest heart
 * rate and oxygen value. State and line come from newbornRules, so "critical" follows the same
 * rule here as in the unit's table.
 */
import { byNeed } from '#areas/inpatient/shared/newborn';
import { nameWithMark } from '#core/display/babies';
import { Tag } from '#ui/badges/Tag';
import { Loaded } from '#ui/data/Loaded';
import { PageCard } from '#ui/page/PageCard';
import { Row, Rows } from '#ui/page/Rows';
import { patientName } from '#ui/people/patientFacts';
import { feedLine, newbornState } from './newbornRules';
import type { Newborns } from './useNewborns';

/**
 * Applied after sorting: of eight babies, the last three in the order of need are left out.
 */
const SHOWN = 5;

/** The babies of the newborn unit who need somebody most, with their newest values, beside other work. */
export const NicuFeed = ({ newborns }: { newborns: Newborns }) => (
  <PageCard title="NICU Feed" flush>
    <Loaded from={newborns} failed="Failed to load NICU admissions." empty="No active NICU patients.">
      {stays => (
        <Rows label="Babies in the NICU" rows={byNeed(stays).slice(0, SHOWN)}>
          {stay => {
            // Also true for a baby judged stable whose newest values are critical.
            const critical = newbornState(stay).level === 'critical';
            return (
              <Row
                key={stay._id}
                title={nameWithMark(patientName(stay.patient), stay.patient)}
                detail={feedLine(stay)}
                critical={critical}
              >
                {critical && <Tag color="critical">Critical</Tag>}
              </Row>
            );
          }}
        </Rows>
      )}
    </Loaded>
  </PageCard>
);
