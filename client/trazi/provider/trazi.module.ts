import type { Route } from '../../shell/router';
import type { TraziRide } from '../records';
import { startServiceChecks } from './alert';
import { traziRenderTimeline } from './timeline';
import './provider.css';

/*
 * What drivers, couriers and stores work with. The router loads this file by its address for their panels, and for the
 * customers' screens, where it draws a ride's timeline and rings for new work. The panels themselves come when they open.
 */

const traziMotoristaInit = async (route: Route) => (await import('./driver')).abrirMotorista(route);
const traziParceiroInit = async (route: Route) => (await import('./store')).abrirParceiro(route);

Object.assign(window, { traziMotoristaInit, traziParceiroInit, traziRenderTimeline });
startServiceChecks();

declare global {
  interface Window {
    traziMotoristaInit?: typeof traziMotoristaInit;
    traziParceiroInit?: typeof traziParceiroInit;
    traziRenderTimeline?: typeof traziRenderTimeline;
    /** The ride whose timeline was drawn last. */
    currentTraziRide?: TraziRide;
  }
}
