import { wireRecording } from './recording/recorder';
import { wireScreens } from './screens';
import { lerAjustes } from './settings';
import { wireEffects } from './sound/effects';
import { wireMusic } from './sound/music';
import './studio.css';

wireScreens();
lerAjustes();
wireEffects();
wireMusic();
wireRecording();
