import { SurveillanceApp } from '#auth/surveillance/SurveillanceApp';
import { mountPage } from '../mountPage';

mountPage(SurveillanceApp);
