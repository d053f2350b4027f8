import './all-departments.css';

/** Nobody chose "all": it is what is left when the last one is taken away, so it stands out. */
export const AllDepartments = ({ lower = false }) => (
  <b className="fe-all">{lower ? 'all departments' : 'All departments'}</b>
);
