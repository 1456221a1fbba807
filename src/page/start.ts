import { toast } from '../shell/toast';

toast('started');
