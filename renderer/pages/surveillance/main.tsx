import { SurveillanceApp } from '#areas/auth/surveillance/SurveillanceApp';
import { mountPage } from '../mountPage';

mountPage(SurveillanceApp);
