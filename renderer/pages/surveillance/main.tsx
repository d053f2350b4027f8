import { SurveillanceApp } from '#areas/auth/surveillance/SurveillanceApp';
import { SurveillanceDashboard } from '#dashboards/surveillance/SurveillanceDashboard';
import { mountPage } from '../mountPage';

mountPage(() => <SurveillanceApp Dashboard={SurveillanceDashboard} />);
