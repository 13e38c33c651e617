import { wireScreens } from './screens';
import { lerAjustes } from './settings';
import './studio.css';

wireScreens();
lerAjustes();
