#!/bin/sh
# run.sh LIBSTANDINS FOLDER COMMAND...: runs a program that then sees the devices of that folder, see make.sh.
library=$1 STANDIN_DEVICES=$2
shift 2
export STANDIN_DEVICES
LD_PRELOAD=$(realpath "$library") exec "$@"
